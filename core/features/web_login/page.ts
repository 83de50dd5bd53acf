/**
 * Signs the person in to the website that `VELWYN_WEB_LOGIN_SITE` names, with a code that it shows. The account's key signs the
 * site, the code and the account: the site can't use this answer at another site, or for another code.
 */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { bringToLoginSite } from '../../../src/platform/host_operations'
import { isWebLoginSite } from '../../../src/platform/web_login_site'
import { inHex } from '../../model/keys'
import type { Session } from '../../page/session'

const unknownCode = () => new CoreError("That code doesn't exist or has expired.")

/** Brings a typed code into the form that the site shows. */
const readCode = (typed: string) => {
  const [, first, second] = /^([0-9A-Z]{4})-?([0-9A-Z]{4})$/.exec(typed.trim().toUpperCase()) ?? []
  if (!first || !second) throw unknownCode()
  return `${first}-${second}`
}

export const serveWebLogin = (table: OperationTable<Session>) => {
  table.serve(core.webLoginApprove, async ({ siteAddress, basePath, signInCode }, { account, host }) => {
    if (!isWebLoginSite(siteAddress, basePath)) throw new CoreError("Not one of Velwyn's sites.")
    const { id, name } = account.view
    const statement = JSON.stringify({ site: siteAddress, base: basePath, code: readCode(signInCode), id, name })
    const { publicKey, signature } = await account.signWebLogin(new TextEncoder().encode(statement))
    const content = JSON.stringify({ statement, key: inHex(publicKey), signature: inHex(signature) })
    const refusal = await host(bringToLoginSite, { content })
    // the host returns "velwyn.example answered 403: Forbidden" if the site doesn't know the code
    if (refusal.includes(' answered 403: ')) throw unknownCode()
    if (refusal) throw new CoreError(`The site refused the sign-in: ${refusal}`)
  })
}
