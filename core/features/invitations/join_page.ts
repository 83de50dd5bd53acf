/** What a browser shows behind an invite link. The link's code follows a "#", so the node never sees it. */
import type { HttpPath } from '../../node/http'
import { pageLanguage } from '../../node/page_language'
import { element, webPage } from '../../node/web_page'

export const joinPage: HttpPath = {
  method: 'GET',
  path: '/join',
  answer({ headers }) {
    const { lang, texts } = pageLanguage(headers['accept-language'])
    const steps = [texts.joinPageStepOpen, texts.joinPageStepChoose, texts.joinPageStepPaste]
    return webPage(lang, texts.joinPageTitle, [
      element('p', texts.joinPageExplain),
      element(
        'ol',
        steps.map((step) => element('li', step)),
      ),
      element('h2', texts.joinPageGetTitle),
      element('p', texts.joinPageGetExplain),
    ])
  },
}
