/**
 * Asks the system's keychain, in a process of its own: it may wait for its prompt as long as somebody leaves it open, and a
 * service that doesn't answer holds nobody up.
 */
import { fork } from 'node:child_process'

export type KeychainRequest =
  | { readonly does: 'read' | 'forget'; readonly name: string }
  | { readonly does: 'keep'; readonly name: string; readonly secret: Uint8Array }

/** Answers the secret that now lies under the name; nothing where there is none, or no keychain, or it was refused. */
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
      // one that has ended already told so above
      keychain.send(request, () => {})
    })
