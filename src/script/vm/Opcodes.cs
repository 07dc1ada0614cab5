namespace quill;

/// <summary>The instructions of compiled scripts. Their numbers are stored in compiled modules.</summary>
public enum Opcodes : byte
{
    Constant = 1, Add, Sub, Div, Mul, SetVar, GetVar, DeclVar, ArgVar, SetGVar, GetGVar, InitFrame, ExitFrame, Return, ReturnVal,
    Jump, JumpZ, JumpPeekZ, JumpPeekNZ,
    Pop = 22, Call, CallNative, CallFunc, CallMethod, CallMethodNative,
    CallMethodIface = 29, CallMethodIfaceNative, CallMethodVirt,
    CallPtr = 38, GetFunc, GetFuncNative, GetFuncFromVar,
    LastArgToTop = 43, GetAttr, RefAttr, SetAttr, SetAttrInplace, ArgRef, UnaryNot, UnaryNeg, And, Or, Mod, BitOr, BitAnd, Equal, NotEqual,
    LT = 59, LTE, GT, GTE, DefArg, TypeCast, TypeAs, TypeIs, Typeof,
    Block = 75, New, Lambda, UseUpval,
    Inc = 80, Dec, ArrIdx, ArrIdxW, ArrAddInplace,
    MapIdx = 90, MapIdxW, MapAddInplace,
}
