/** Which texts suit a language tag as systems and browsers send them: those of some languages differ by region. */
const britishEnglish = new Set(['GB', 'IE', 'AU', 'NZ'])
const traditionalChinese = new Set(['TW', 'HK'])

/** "zh-HK" asks for "zh_TW"; a language that has no texts stays as it is, and what is no tag asks for nothing. */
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
