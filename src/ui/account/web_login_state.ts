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

/** The only website with a translated name. The name contains this address, so it would be wrong for any other site. */
const namedSite = 'https://velwyn.example/feedback'

/** The website's name if it has one, else its address. */
export const siteLabel = (l: L, site: string, base: string) =>
  site + base === namedSite ? l.webLoginFeedbackSite : site + base
