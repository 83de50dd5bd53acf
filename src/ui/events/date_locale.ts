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

/**
 * Maps the name of a message set to the two things that the date picker needs: a date format and
 * its texts. The table refers to locales of `dayjs`, which the imports above register as a side
 * effect, and to texts that come either from the picker's library or from our own file. The lookup
 * at the end hides that difference and returns props that can be spread into the picker's
 * `LocalizationProvider`.
 */
interface DateLocale {
  /** The name of the `dayjs` locale, which has the date format. */
  readonly format: string
  /** The texts of the date picker's library, or ours if it lacks the language. */
  readonly texts: typeof texts.enUS | { readonly ours: DateTexts }
}

/**
 * A format works only if its `dayjs/locale` file is imported above, so a new language needs both
 * lines. The keys are spelled like message sets, with an underscore, while `dayjs` uses small
 * letters and a hyphen: "zh_TW" belongs to "zh-tw". Format and texts needn't match exactly:
 * "en_GB" combines British dates with the American texts, and "es_419" Mexican dates with the
 * texts for Spain.
 */
const locales: Readonly<Record<string, DateLocale>> = {
  bg: { format: 'bg', texts: texts.bgBG },
  cs: { format: 'cs', texts: texts.csCZ },
  da: { format: 'da', texts: texts.daDK },
  de: { format: 'de', texts: texts.deDE },
  el: { format: 'el', texts: texts.elGR },
  en_GB: { format: 'en-gb', texts: texts.enUS },
  es: { format: 'es', texts: texts.esES },
  es_419: { format: 'es-mx', texts: texts.esES },
  fi: { format: 'fi', texts: texts.fiFI },
  fr: { format: 'fr', texts: texts.frFR },
  hi: { format: 'hi', texts: { ours: hindiDates } },
  hr: { format: 'hr', texts: texts.hrHR },
  hu: { format: 'hu', texts: texts.huHU },
  it: { format: 'it', texts: texts.itIT },
  ja: { format: 'ja', texts: texts.jaJP },
  ko: { format: 'ko', texts: texts.koKR },
  lt: { format: 'lt', texts: { ours: lithuanianDates } },
  nb: { format: 'nb', texts: texts.nbNO },
  nl: { format: 'nl', texts: texts.nlNL },
  pl: { format: 'pl', texts: texts.plPL },
  pt: { format: 'pt', texts: texts.ptPT },
  pt_BR: { format: 'pt-br', texts: texts.ptBR },
  ro: { format: 'ro', texts: texts.roRO },
  ru: { format: 'ru', texts: texts.ruRU },
  sv: { format: 'sv', texts: texts.svSE },
  th: { format: 'th', texts: texts.thTH },
  tr: { format: 'tr', texts: texts.trTR },
  uk: { format: 'uk', texts: texts.ukUA },
  vi: { format: 'vi', texts: texts.viVN },
  zh: { format: 'zh-cn', texts: texts.zhCN },
  zh_TW: { format: 'zh-tw', texts: texts.zhTW },
}

/** `localeName` is the name of a message set, such as "pt_BR". */
export const dateLocaleOf = (localeName: string) => {
  // Names without an entry, such as "en", get English, whose format is built into `dayjs` and
  // needs no import.
  const { format, texts: pickerTexts } = locales[localeName] ?? { format: 'en', texts: texts.enUS }
  // The library wraps its texts in a theme, so they have to be dug out. Ours are the bare texts,
  // and the key `ours` tells the two apart.
  const localeText =
    'ours' in pickerTexts ? pickerTexts.ours : pickerTexts.components.MuiLocalizationProvider.defaultProps.localeText
  return { adapterLocale: format, localeText }
}
