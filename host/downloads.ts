/** The person's folder for downloads, as their system names it. It may not exist yet. */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { readFileIfThere } from './system/files'

/** Linux desktops name the folder in a shell script: XDG_DOWNLOAD_DIR="$HOME/Téléchargements". */
const chosenOnLinux = (home: string) => {
  const settings = readFileIfThere(join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs')) ?? ''
  const [, chosen] = /^XDG_DOWNLOAD_DIR="((?:\$HOME)?\/.*)"$/m.exec(settings) ?? []
  return chosen?.replace('$HOME', () => home).replace(/\\(.)/g, '$1')
}

export const downloadsDirectory = (home = homedir()) =>
  (process.platform === 'linux' && chosenOnLinux(home)) || join(home, 'Downloads')
