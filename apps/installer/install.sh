#!/bin/sh
# Installs TalVerno for this user, or updates it: TalVernoSetup-@version@.run [/S] [--dir FOLDER]
# The build appends the files as an archive. libs/platform/installation.h tells the layout, and the uninstaller removes
# what is made here.
set -eu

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

refuse() {
  echo "TalVerno wasn't installed: $1" >&2
  exit 1
}

unpack() {
  rm -rf "$arriving"
  mkdir "$arriving"
  tail -n +"$(awk '/^exit 0$/ { print NR + 1; exit }' "$0")" "$0" | tar -xz --no-same-owner -C "$arriving" ||
    refuse "the installer is damaged, or the disk is full"
}

# Two renames: before them the old version is whole, after them the new one.
swap() {
  if [ -d "$files" ]; then
    mkdir -p "$folder/talverno.old"
    aside=$(mktemp -d "$folder/talverno.old/XXXXXX")
    mv -T "$files" "$aside"
  fi
  mv -T "$arriving" "$files"
  for program in $programs; do ln -sfn "talverno.files/$program" "$folder/$program"; done
}

tidy_up() {
  if [ -n "$aside" ] && [ ! -e "$files" ]; then mv -T "$aside" "$files"; fi
  rm -rf "$arriving"
  for version in "$folder"/talverno.old/*; do
    readlink /proc/[0-9]*/exe 2>/dev/null | grep -qF "$version/" || rm -rf "$version"
  done
  rmdir "$folder/talverno.old" 2>/dev/null || true
}

register() {
  for icon in "$files"/icons/*.png; do
    size=$(basename "$icon" .png)
    install -D -m 644 "$icon" "$shared/icons/hicolor/${size}x$size/apps/talverno.png"
  done
  # The quoting that desktop entries want within a command line.
  quoted=$(printf %s "$folder" | sed 's/\\/\\\\\\\\/g; s/["`$]/\\\\&/g; s/%/%%/g')
  mkdir -p "$shared/applications"
  cat >"$shared/applications/talverno.desktop" <<END
[Desktop Entry]
Type=Application
Name=TalVerno
Comment=Chat and calls
Exec="$quoted/talverno"
Icon=talverno
Categories=Network;InstantMessaging;
StartupWMClass=talverno
Actions=uninstall;

[Desktop Action uninstall]
Name=Uninstall
Exec="$quoted/talverno-uninstall"
END
  printf 'DisplayVersion=%s\nInstallLocation=%s\n' @version@ "$folder" >"$shared/talverno.installation"
}

mkdir -p -- "$folder"
folder=$(realpath -- "$folder")
files=$folder/talverno.files arriving=$folder/talverno.new aside= programs="talverno talverno-uninstall"
for program in $programs; do
  if [ -e "$folder/$program" ] && [ ! -L "$folder/$program" ]; then refuse "$folder/$program is in the way"; fi
done
trap tidy_up EXIT
trap 'exit 1' HUP INT TERM
unpack
swap
register || echo "TalVerno isn't in the desktop's menu" >&2
[ -n "$silent" ] || echo "TalVerno @version@ is installed. Start it from the menu, or as $folder/talverno"
exit 0
