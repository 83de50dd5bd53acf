/** Does one thing in the system's keychain, answers what lies there now, and ends. */
import { Entry } from '@napi-rs/keyring'
import type { KeychainRequest } from './keychain'

process.once('message', (request: KeychainRequest) => {
  // without this choice Linux falls back to a place that a restart empties
  const entry = new Entry('Velwyn', request.name, { linux: { store: 'secret-service' } })
  if (request.does === 'forget') entry.deleteCredential()
  if (request.does === 'keep') entry.setSecret(request.secret)
  const secret = entry.getSecret()
  process.send?.(secret && Uint8Array.from(secret), () => process.exit())
})
