/** Carries out one request at the system's keychain, sends back the secret that is there now, and ends. */
import { Entry } from '@napi-rs/keyring'
import type { KeychainRequest } from './keychain'

process.once('message', (request: KeychainRequest) => {
  // without this option Linux may fall back to a store that a restart empties
  const entry = new Entry('Velwyn', request.name, { linux: { store: 'secret-service' } })
  if (request.does === 'forget') entry.deleteCredential()
  if (request.does === 'keep') entry.setSecret(request.secret)
  const secret = entry.getSecret()
  process.send?.(secret && Uint8Array.from(secret), () => process.exit())
})
