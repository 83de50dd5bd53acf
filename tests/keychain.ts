/** Starts a keychain for tests, of the kind that Linux desktops have. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { canRun } from './machine'

export const hasKeychain = canRun('dbus-run-session', 'gnome-keyring-daemon')

/** Returns the address at which programs find the keychain, and a function that closes it. */
export const openKeychain = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-keychain-'))
  // unlocks the keychain with an empty password, prints its address, and waits until the input is closed
  const script =
    'echo | gnome-keyring-daemon --unlock --components=secrets >/dev/null; echo "$DBUS_SESSION_BUS_ADDRESS"; read end'
  const session = spawn('dbus-run-session', ['--', 'sh', '-c', script], {
    env: { ...process.env, HOME: folder, XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder },
    stdio: ['pipe', 'pipe', 'ignore'],
  })
  const [address] = await once(session.stdout, 'data')
  const close = async () => {
    session.stdin.end()
    await once(session, 'exit')
    rmSync(folder, { recursive: true, force: true })
  }
  return { address: String(address).trim(), close }
}
