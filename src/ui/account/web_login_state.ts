/** The state that both sign-in dialogs for websites share: runs the approval, and notes that it is done. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { FormState } from '../../toolkit/form_state'
import type { WebLoginLink } from './web_login_link'

export class WebLoginState extends FormState {
  @observable accessor done = false

  approve({ site, base, code }: WebLoginLink) {
    return this.run(async () => {
      await core.webLoginApprove({ siteAddress: site, basePath: base, signInCode: code })
      this.done = true
    })
  }
}

/**
 * The website's name, or its address. Translations of the name contain this one address, so they can't be used for any other.
 */
export const siteLabel = (l: L, site: string, base: string) =>
  site + base === 'https://velwyn.example/feedback' ? l.webLoginFeedbackSite : site + base
