# Shared by ./run and ./check: installs what the build needs and configures it.
# Source it from the project's root; it defines the functions below.

# Libraries and tools to build with.
build_packages="g++ cmake ninja-build ccache bison asn1c pkg-config
  zlib1g-dev libpng-dev libjpeg-dev libfreetype-dev libopenjp2-7-dev libjxr-dev
  libfontconfig-dev liblcms2-dev libssl-dev libcurl4-openssl-dev
  libxml2-dev libzip-dev libpcre2-dev libcups2-dev
  libtesseract-dev libleptonica-dev tesseract-ocr-eng
  poppler-data fonts-urw-base35 fonts-liberation fonts-dejavu-core
  fonts-wqy-microhei"

# Frameworks of the tests; the independent programs that read what we write (pictures, PDF, other
# formats); a print server; and a desktop for the viewer.
check_packages="mold libgtest-dev libgmock-dev libbenchmark-dev
  imagemagick libjpeg-turbo-progs libtiff-tools libopenjp2-tools libjxr-tools jbig2dec
  zxing-cpp-tools tesseract-ocr-deu
  qpdf poppler-utils mupdf-tools ghostscript openssl
  libreoffice-writer libreoffice-calc python3-xlrd libgxps-utils chromium
  libxml2-utils jq unzip zip
  cups-daemon cups-client cups-ipp-utils dbus-daemon
  qt6-base-dev qt6-qpa-plugins xvfb xdotool xclip"

# install_packages NAME...: asks the package manager only for what is not here.
install_packages() {
  local missing=""
  local name
  for name in "$@"; do
    [ "$(dpkg-query -W -f='${db:Status-Status}' "$name" 2>/dev/null)" = installed ] ||
      missing="$missing $name"
  done
  [ -z "$missing" ] && return 0
  echo "Installing:$missing"
  local as_root=""
  [ "$(id -u)" = 0 ] || as_root=sudo
  $as_root apt-get update -qq || return 1
  # On a machine that has just started, the system may be busy with its own updates.
  # shellcheck disable=SC2086
  $as_root env DEBIAN_FRONTEND=noninteractive \
    apt-get -o DPkg::Lock::Timeout=300 install -y -qq --no-install-recommends $missing >/dev/null
}

# compile FOLDER [PROGRAM...]: on a terminal, one line that counts; in a log, only where it begins.
compile() {
  local folder=$1
  shift
  local quiet=--quiet
  [ -t 1 ] && quiet=
  echo "Building $folder (what ccache doesn't know takes minutes)"
  # shellcheck disable=SC2086
  ninja -C "$folder" $quiet ${JOBS:+-j"$JOBS"} "$@"
}

# configure FOLDER [CMAKE OPTION...]: quick when nothing changed.
configure() {
  local folder=$1
  shift
  [ -f "$folder/build.ninja" ] || cmake -S . -B "$folder" -G Ninja "$@"
}
