# Functions that are shared by ./play, ./test and the other shell scripts of this project.

export DOTNET_NOLOGO=1 DOTNET_CLI_TELEMETRY_OPTOUT=1 TESTINGPLATFORM_TELEMETRY_OPTOUT=1

say() { printf '%s\n' "$*" >&2; }

need_sdk() {
  local have
  have=$(dotnet --version 2>/dev/null || true)
  case "$have" in
    1[0-9].*) ;;
    *) say "Vosk needs the .NET 10 SDK, but this computer has ${have:-none}. Download it from https://dotnet.microsoft.com/download"; exit 1 ;;
  esac
}

# build PROJECT...: builds the projects, and shows only errors and warnings. Leaves no build server running.
build() {
  local project log
  log=$(mktemp)
  for project in "$@"; do
    if ! dotnet build "$project" -c Release -m:"${JOBS:-4}" -nodeReuse:false -p:UseSharedCompilation=false \
         --tl:off -v quiet >"$log" 2>&1; then
      if grep -q 'error NU1301' "$log"; then
        say "The first build needs the internet, to download packages."
      else
        # Leaves out the error MSB3073, which only says that a command has failed.
        grep -E 'error|warning' "$log" | grep -v MSB3073 | sed 's/ \[[^][]*proj\]$//' | sort -u | head -n 60 >&2 || cat "$log" >&2
      fi
      rm -f "$log"
      return 1
    fi
    grep ' warning ' "$log" | sed 's/ \[[^][]*proj\]$//' | sort -u >&2 || true
  done
  rm -f "$log"
}

# need_display [virtual]: installs the libraries that a window needs on Linux. With "virtual", also installs Xvfb, a virtual screen.
need_display() {
  [ "$(uname -s)" = Linux ] || return 0
  local missing=() wanted=() libraries
  libraries=$(PATH="$PATH:/sbin:/usr/sbin" ldconfig -p)
  lacks() { missing+=("$1") wanted+=("$2"); }
  has() { case "$libraries" in *"$1"*) ;; *) lacks "$1" "$2" ;; esac; }
  has libGL.so.1 libgl1
  has libX11.so.6 libx11-6
  has libXrandr.so.2 libxrandr2
  has libXinerama.so.1 libxinerama1
  has libXcursor.so.1 libxcursor1
  has libXi.so.6 libxi6
  has libXtst.so.6 libxtst6
  [ -n "$(find /usr/lib /usr/lib64 -name 'swrast_dri.so' -o -name 'libgallium*.so' 2>/dev/null | head -n 1)" ] || lacks swrast_dri.so libgl1-mesa-dri
  if [ "${1:-}" = virtual ] && ! command -v Xvfb >/dev/null; then lacks Xvfb xvfb; fi
  [ ${#wanted[@]} -eq 0 ] && return 0

  if ! command -v apt-get >/dev/null; then
    say "Please install the packages that contain ${missing[*]}"
    exit 1
  fi
  local root=()
  [ "$(id -u)" = 0 ] || root=(sudo)
  say "Installing ${wanted[*]}"
  # Waits if another program is installing packages.
  "${root[@]}" apt-get -o DPkg::Lock::Timeout=600 -qq update >/dev/null 2>&1 || true
  "${root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get -o DPkg::Lock::Timeout=600 -qq install -y --no-install-recommends "${wanted[@]}" >/dev/null 2>&1 || {
      say "This failed. With the internet and the right to install packages, run: apt-get install ${wanted[*]}"; exit 1; }
}

# start_display: starts a virtual display with a free number, and sets DISPLAY. The caller has to end $display_process.
start_display() {
  local number
  local answer; answer=$(mktemp)
  Xvfb -noreset -displayfd 8 -screen 0 1920x1920x24 -nolisten tcp 8>"$answer" >/dev/null 2>&1 &
  display_process=$!
  for _ in $(seq 100); do
    number=$(cat "$answer"); [ -n "$number" ] && break
    sleep 0.1
  done
  rm -f "$answer"
  [ -n "$number" ] || { say "No virtual display could be started"; exit 1; }
  export DISPLAY=":$number"
}
