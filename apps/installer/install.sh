#!/bin/sh
# Installs TalVerno for this user, or updates it: TalVernoSetup-@version@.run [/S] [--dir FOLDER]
# The build appends the files as an archive. libs/platform/installation.h describes the layout, and the uninstaller
# removes what is made here. If this is killed or the power fails at any moment, the program can still be started, in
# its old or its new version.
set -eu
export LC_ALL=C  # the messages of other programs are read here

case ${XDG_DATA_HOME-} in
  /*) shared=$XDG_DATA_HOME ;;
  *) shared=$HOME/.local/share ;;
esac
folder=$shared/talverno silent=
while [ $# -gt 0 ]; do
  case $1 in
    /[Ss] | -s | --silent) silent=yes ;;
    --dir) folder=${2:?--dir needs a folder} && shift ;;
    *) echo "usage: $0 [/S] [--dir FOLDER]" >&2 && exit 2 ;;
  esac
  shift
done

# A client that updates itself shows the last line to its user.
refuse() {
  [ -n "$silent" ] || echo "TalVerno wasn't installed:" >&2
  echo "$1" >&2
  exit 1
}

# Turns a tool's error message into words for the user.
explain() {
  case $1 in
    *"No space left"* | *"quota exceeded"*) refuse "the disk is full" ;;
    *"Permission denied"* | *"Read-only file system"*) refuse "$folder can't be written to" ;;
    *) refuse "${2-$1}" ;;
  esac
}

must() {
  answer=$("$@" 2>&1) || explain "$answer"
}

unpack() {
  must mkdir -p "$versions"
  must mktemp -d "$versions/@version@-XXXXXX"
  arriving=$answer
  chmod 755 "$arriving"
  answer=$(tail -n +"$(awk '/^exit 0$/ { print NR + 1; exit }' "$0")" "$0" |
    tar -xz --no-same-owner -C "$arriving" 2>&1) || explain "$answer" "the installer is damaged"
}

# True on systems that are based on the same Debian: they have its packages. The next Debian has others.
has_packages() {
  for package; do apt-cache show "$package" >/dev/null 2>&1 || return 1; done
}

# Has the new version test whether it can start here.
try_out() {
  lacking=$(ldd "$arriving"/talverno "$arriving"/*.so 2>/dev/null | awk '/=> not found/ { print $1 }' | sort -u)
  if [ -n "$lacking" ]; then
    packages=$(echo "$lacking" | grep -wFf - "$arriving/packages.txt" | cut -d ' ' -f 2 | sort -u)
    here=$(sed -n 's/^PRETTY_NAME="\(.*\)"/\1/p' /etc/os-release)
    [ "$here" = "@system@" ] || has_packages $packages || refuse "it is made for @system@, not for $here"
    lacking=$(printf ' %s' ${packages:-$lacking})
    [ -n "$silent" ] || refuse "it needs packages that are missing here. Have root run this, then start again:
apt-get install$lacking"
    refuse "it needs the packages$lacking of @system@"
  fi
  answer=$(LD_BIND_NOW=1 timeout 60 "$arriving/talverno" --check 2>&1) || refuse "it can't start here: $answer"
}

# Switches to the new version by one rename, after everything is on the disk.
switch() {
  must find "$versions" ! -type l -exec sync {} +
  keep_working_version
  lead "$versions/current" "${arriving##*/}"
  for program in $programs; do lead "$folder/$program" "talverno.versions/current/$program"; done
  sync "$versions" "$folder"
}

# Keeps the present version, which comes back if the new one shows no picture (libs/platform/installation.h).
keep_working_version() {
  working=$(realpath "$folder/talverno" 2>/dev/null) || return 0
  working=${working%/*}
  if [ -e "$working/has-painted" ] || is_running "$working"; then
    lead "$versions/before" "$(realpath --relative-to="$versions" "$working")"
  fi
}

lead() {
  must ln -sfn "$2" "$1.new"
  must mv -T "$1.new" "$1"
}

# Deletes versions that no link points to and that don't run: replaced ones, and what a killed installer left.
tidy_up() {
  for version in "$versions"/*; do
    is_used "$version" || rm -rf "$version" 2>/dev/null || true
  done
  rmdir "$versions" "$folder" 2>/dev/null || true
}

is_used() {
  for program in $programs; do
    if [ "$1/$program" -ef "$folder/$program" ]; then return 0; fi
  done
  [ "$1" -ef "$versions/before" ] || [ "$1" = "$versions/launch" ] || is_running "$1"
}

is_running() {
  readlink /proc/[0-9]*/exe 2>/dev/null | grep -qF "$1/"
}

# Writes a file completely or not at all.
put() {
  mkdir -p "${1%/*}" && cat >"$1.new" && sync "$1.new" && mv "$1.new" "$1"
}

register() {
  for icon in "$versions"/current/icons/*.png; do
    size=$(basename "$icon" .png)
    put "$shared/icons/hicolor/${size}x$size/apps/talverno.png" <"$icon" || true
  done
  put "$versions/launch" <<'END'
# The desktop's menu starts TalVerno through this script. An upgrade of the system may remove the program's libraries or
# its graphics driver. Then it can't open a window, and only this script can tell the user why.
"$@"
code=$?
case $code in
  127) text="TalVerno can't start: libraries are missing.
After an upgrade of the system it has to be installed again.
Your settings and logins are kept." ;;
  3) text="TalVerno can't open its window: the graphics driver doesn't work.
After an update of the system, restart the computer." ;;
  *) exit $code ;;
esac
if [ -n "$(command -v zenity)" ]; then zenity --error --no-markup --text="$text"
elif [ -n "$(command -v kdialog)" ]; then kdialog --error "$text"
else xmessage -center "$text"
fi
END
  # Quotes the folder as desktop entries need it within a command line.
  quoted=$(printf %s "$folder" | sed 's/\\/\\\\\\\\/g; s/["`$]/\\\\&/g; s/%/%%/g')
  put "$shared/applications/talverno.desktop" <<END
[Desktop Entry]
Type=Application
Name=TalVerno
Comment=Chat and calls
Exec=sh "$quoted/talverno.versions/launch" "$quoted/talverno"
Icon=talverno
Categories=Network;InstantMessaging;
StartupWMClass=talverno
Actions=uninstall;

[Desktop Action uninstall]
Name=Uninstall
Exec=sh "$quoted/talverno.versions/launch" "$quoted/talverno-uninstall"
END
  printf 'DisplayVersion=%s\nInstallLocation=%s\n' @version@ "$folder" | put "$shared/talverno.installation"
}

must mkdir -p -- "$folder"
folder=$(realpath -- "$folder")
versions=$folder/talverno.versions programs="talverno-uninstall talverno"
for program in $programs; do
  if [ -e "$folder/$program" ] && [ ! -L "$folder/$program" ]; then refuse "$folder/$program is in the way"; fi
done
exec 9<"$folder"
flock -w 60 9 || refuse "another installer is at work"
[ "$folder" -ef /proc/$$/fd/9 ] || refuse "it was removed meanwhile"
trap tidy_up EXIT
trap 'exit 1' HUP INT TERM
tidy_up
unpack
try_out
switch
how="from the menu, or as"
register & # alone, since before "||" it would go on after a failure
wait $! || how=as
[ -n "$silent" ] || echo "TalVerno @version@ is installed. Start it $how $folder/talverno"
exit 0
