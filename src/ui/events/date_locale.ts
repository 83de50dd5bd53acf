/** For each language of the application: the date picker's date format and texts. */
import * as texts from '@mui/x-date-pickers/locales'
import 'dayjs/locale/bg'
import 'dayjs/locale/cs'
import 'dayjs/locale/da'
import 'dayjs/locale/de'
import 'dayjs/locale/el'
import 'dayjs/locale/en-gb'
import 'dayjs/locale/es'
import 'dayjs/locale/es-mx'
import 'dayjs/locale/fi'
import 'dayjs/locale/fr'
import 'dayjs/locale/hi'
import 'dayjs/locale/hr'
import 'dayjs/locale/hu'
import 'dayjs/locale/it'
import 'dayjs/locale/ja'
import 'dayjs/locale/ko'
import 'dayjs/locale/lt'
import 'dayjs/locale/nb'
import 'dayjs/locale/nl'
import 'dayjs/locale/pl'
import 'dayjs/locale/pt'
import 'dayjs/locale/pt-br'
import 'dayjs/locale/ro'
import 'dayjs/locale/ru'
import 'dayjs/locale/sv'
import 'dayjs/locale/th'
import 'dayjs/locale/tr'
import 'dayjs/locale/uk'
import 'dayjs/locale/vi'
import 'dayjs/locale/zh-cn'
import 'dayjs/locale/zh-tw'
import { type DateTexts, hindiDates, lithuanianDates } from './date_texts'

interface DateLocale {
  readonly dates: string
  readonly texts: typeof texts.enUS | { readonly own: DateTexts }
}

const locales: Readonly<Record<string, DateLocale>> = {
  bg: { dates: 'bg', texts: texts.bgBG },
  cs: { dates: 'cs', texts: texts.csCZ },
  da: { dates: 'da', texts: texts.daDK },
  de: { dates: 'de', texts: texts.deDE },
  el: { dates: 'el', texts: texts.elGR },
  en_GB: { dates: 'en-gb', texts: texts.enUS },
  es: { dates: 'es', texts: texts.esES },
  es_419: { dates: 'es-mx', texts: texts.esES },
  fi: { dates: 'fi', texts: texts.fiFI },
  fr: { dates: 'fr', texts: texts.frFR },
  hi: { dates: 'hi', texts: { own: hindiDates } },
  hr: { dates: 'hr', texts: texts.hrHR },
  hu: { dates: 'hu', texts: texts.huHU },
  it: { dates: 'it', texts: texts.itIT },
  ja: { dates: 'ja', texts: texts.jaJP },
  ko: { dates: 'ko', texts: texts.koKR },
  lt: { dates: 'lt', texts: { own: lithuanianDates } },
  nb: { dates: 'nb', texts: texts.nbNO },
  nl: { dates: 'nl', texts: texts.nlNL },
  pl: { dates: 'pl', texts: texts.plPL },
  pt: { dates: 'pt', texts: texts.ptPT },
  pt_BR: { dates: 'pt-br', texts: texts.ptBR },
  ro: { dates: 'ro', texts: texts.roRO },
  ru: { dates: 'ru', texts: texts.ruRU },
  sv: { dates: 'sv', texts: texts.svSE },
  th: { dates: 'th', texts: texts.thTH },
  tr: { dates: 'tr', texts: texts.trTR },
  uk: { dates: 'uk', texts: texts.ukUA },
  vi: { dates: 'vi', texts: texts.viVN },
  zh: { dates: 'zh-cn', texts: texts.zhCN },
  zh_TW: { dates: 'zh-tw', texts: texts.zhTW },
}

/** `localeName` is the name of a message set, such as "pt_BR". */
export const dateLocaleOf = (localeName: string) => {
  const { dates, texts: known } = locales[localeName] ?? { dates: 'en', texts: texts.enUS }
  const localeText = 'own' in known ? known.own : known.components.MuiLocalizationProvider.defaultProps.localeText
  return { adapterLocale: dates, localeText }
}
