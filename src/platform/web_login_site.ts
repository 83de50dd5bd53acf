/**
 * The one website that may ask people to sign in with their account: `VELWYN_WEB_LOGIN_SITE`, such as
 * https://velwyn.example. Where none is set, nobody can be signed in anywhere.
 */
import { environmentValue } from './start_data'
import { isOnThisMachine } from './this_machine'

/** The part of the site that people sign in to. */
export const webLoginBase = '/feedback'

/** The site as its links and signatures name it. On its way over http others could read who signs in. */
export const webLoginSiteOf = (setting = '') => {
  const site = URL.canParse(setting) ? new URL(setting) : undefined
  const isPrivate = site?.protocol === 'https:' || (site?.protocol === 'http:' && isOnThisMachine(setting))
  return isPrivate ? site.origin : undefined
}

export const webLoginSite = () => webLoginSiteOf(environmentValue('VELWYN_WEB_LOGIN_SITE'))

export const isWebLoginSite = (site: string, base: string) => site === webLoginSite() && base === webLoginBase
