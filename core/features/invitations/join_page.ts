/** The web pages behind invite links. The code of a link follows a "#", so browsers don't send it to the node. */
import type { HttpPath } from '../../node/http'
import { pageLanguage } from '../../node/page_language'
import { element, webPage } from '../../node/web_page'
import { behindShortLink } from '../discovery/short_links'

type Texts = ReturnType<typeof pageLanguage>['texts']

const waysIn = (texts: Texts) => {
  const steps = [texts.joinPageStepOpen, texts.joinPageStepChoose, texts.joinPageStepPaste]
  return [
    element('p', texts.joinPageExplain),
    element(
      'ol',
      steps.map((step) => element('li', step)),
    ),
    element('h2', texts.joinPageGetTitle),
    element('p', texts.joinPageGetExplain),
  ]
}

export const joinPage: HttpPath = {
  method: 'GET',
  path: '/join',
  answer({ headers }) {
    const { lang, texts } = pageLanguage(headers['accept-language'])
    return webPage(lang, texts.joinPageTitle, waysIn(texts))
  },
}

/** The page behind a short link. It shows the community's name. */
export const shortJoinPage: HttpPath = {
  method: 'GET',
  path: '/join/',
  answer({ rest, headers }, node) {
    const { lang, texts } = pageLanguage(headers['accept-language'])
    const found = behindShortLink(node, rest)
    if (!found) return webPage(lang, texts.joinPageUnknown, [], 404)
    // if the community has moved, this node knows only its new address
    const title = found.listing ? texts.joinPageTitleCommunity(found.listing.name) : texts.joinPageTitle
    return webPage(lang, title, waysIn(texts))
  },
}
