/**
 * The one website that may ask people to sign in with their account: `VELWYN_WEB_LOGIN_SITE`, such as https://velwyn.example.
 * If it isn't set, nobody can sign in to a website.
 */
import { environmentValue } from './start_data'
import { isOnThisMachine } from './this_machine'

/** People sign in to the site's pages below this path, not to others. */
export const webLoginBase = '/feedback'

/**
 * The origin of the site, as in its links and in signatures. Undefined for http, over which others could read who signs in,
 * unless the site is on this machine.
 */
export const webLoginSiteOf = (setting = '') => {
  const site = URL.canParse(setting) ? new URL(setting) : undefined
  const isConfidential = site?.protocol === 'https:' || (site?.protocol === 'http:' && isOnThisMachine(setting))
  return isConfidential ? site.origin : undefined
}

export const webLoginSite = () => webLoginSiteOf(environmentValue('VELWYN_WEB_LOGIN_SITE'))

export const isWebLoginSite = (site: string, path: string) => site === webLoginSite() && path === webLoginBase
