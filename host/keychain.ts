/**
 * Reads and writes the system's keychain, in a process of its own: a call blocks while the keychain's prompt is open, and for
 * ever if the service doesn't answer.
 */
import { fork } from 'node:child_process'

export type KeychainRequest =
  | { readonly does: 'read' | 'forget'; readonly name: string }
  | { readonly does: 'keep'; readonly name: string; readonly secret: Uint8Array }

/**
 * Resolves with the secret that the keychain now has under the name. Undefined if there is no secret or no keychain, or if
 * access was refused.
 */
export type Keychain = (request: KeychainRequest) => Promise<Uint8Array | undefined>

export const noKeychain: Keychain = async () => undefined

export const systemKeychain =
  (program: string): Keychain =>
  (request) =>
    new Promise((resolve) => {
      const keychain = fork(program, { serialization: 'advanced', stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
      const end = () => keychain.kill('SIGKILL')
      process.once('exit', end)
      keychain.once('message', (secret: Uint8Array | null) => resolve(secret ?? undefined))
      keychain.once('error', () => resolve(undefined))
      keychain.once('exit', () => {
        process.off('exit', end)
        resolve(undefined)
      })
      // errors are ignored here: if the process has ended, the listeners above have resolved the promise
      keychain.send(request, () => {})
    })
