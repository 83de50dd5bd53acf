/** Chooses the locale that suits somebody best by the language tag of their system or browser. */
const britishEnglish = new Set(['GB', 'IE', 'AU', 'NZ'])
const traditionalChinese = new Set(['TW', 'HK'])

/** Returns "zh_TW" for "zh-HK". A language without texts is returned as it is, and undefined if `tag` is no language tag. */
export const localeOfTag = (tag: string): string | undefined => {
  let locale: Intl.Locale
  try {
    locale = new Intl.Locale(tag)
  } catch {
    return undefined
  }
  const { language, region = '', script } = locale
  switch (language) {
    case 'no':
    case 'nn':
      return 'nb'
    case 'zh':
      return traditionalChinese.has(region) || script === 'Hant' ? 'zh_TW' : 'zh'
    case 'pt':
      return 'pt_BR'
    case 'es':
      return region && region !== 'ES' ? 'es_419' : 'es'
    case 'en':
      return britishEnglish.has(region) ? 'en_GB' : 'en'
    default:
      return language
  }
}
