/** Texts of the date picker for languages that its library lacks. */
import type { PickersLocaleText } from '@mui/x-date-pickers/locales'

/**
 * Gives the date picker its Hindi and Lithuanian texts as two objects of the same shape. In each
 * language the names of the units stand in a table of their own, which is used twice: it is spread
 * into the texts, and the functions look up names in it to build sentences. The type is partial
 * because a text that is left out falls back to the library's English one.
 */
export type DateTexts = Partial<PickersLocaleText>

/**
 * The keys have to be the picker's own names for its views, since the functions below use a view's
 * name as the key. A missing one would put "undefined" into the sentence.
 */
const hindiParts: Readonly<Record<string, string>> = {
  year: 'वर्ष',
  month: 'महीना',
  day: 'दिन',
  weekDay: 'सप्ताह का दिन',
  hours: 'घंटे',
  minutes: 'मिनट',
  seconds: 'सेकंड',
  meridiem: 'सुबह या शाम',
}

export const hindiDates: DateTexts = {
  ...hindiParts,
  previousMonth: 'पिछला महीना',
  nextMonth: 'अगला महीना',
  openPreviousView: 'पीछे जाएँ',
  openNextView: 'आगे जाएँ',
  // The label tells where the button leads, not what is shown: in the year view it offers to
  // choose a day, otherwise a year.
  calendarViewSwitchingButtonAriaLabel: (view) => (view === 'year' ? 'दिन चुनने पर जाएँ' : 'वर्ष चुनने पर जाएँ'),
  cancelButtonLabel: 'रद्द करें',
  clearButtonLabel: 'मिटाएँ',
  okButtonLabel: 'ठीक है',
  todayButtonLabel: 'आज',
  nextStepButtonLabel: 'आगे',
  datePickerToolbarTitle: 'तारीख चुनें',
  dateTimePickerToolbarTitle: 'तारीख और समय चुनें',
  timePickerToolbarTitle: 'समय चुनें',
  // The second sentence depends on whether a time is chosen yet. For the view "hours" without a
  // time, the result is "घंटे चुनें। कोई समय नहीं चुना गया".
  clockLabelText: (view, time) => `${hindiParts[view]} चुनें। ${time ? `चुना गया समय: ${time}` : 'कोई समय नहीं चुना गया'}`,
  hoursClockNumberText: (hours) => `${hours} घंटे`,
  minutesClockNumberText: (minutes) => `${minutes} मिनट`,
  secondsClockNumberText: (seconds) => `${seconds} सेकंड`,
  selectViewText: (view) => `${hindiParts[view]} चुनें`,
  openDatePickerDialogue: (date) => (date ? `तारीख चुनें, अभी ${date}` : 'तारीख चुनें'),
  openTimePickerDialogue: (time) => (time ? `समय चुनें, अभी ${time}` : 'समय चुनें'),
  fieldClearLabel: 'मिटाएँ',
  timeTableLabel: 'समय चुनें',
  dateTableLabel: 'तारीख चुनें',
  empty: 'खाली',
}

const lithuanianParts: Readonly<Record<string, string>> = {
  year: 'metai',
  month: 'mėnuo',
  day: 'diena',
  weekDay: 'savaitės diena',
  hours: 'valandos',
  minutes: 'minutės',
  seconds: 'sekundės',
  meridiem: 'prieš ar po pietų',
}

export const lithuanianDates: DateTexts = {
  ...lithuanianParts,
  previousMonth: 'Ankstesnis mėnuo',
  nextMonth: 'Kitas mėnuo',
  openPreviousView: 'Grįžti',
  openNextView: 'Toliau',
  // As in Hindi, this names the view to which the button switches.
  calendarViewSwitchingButtonAriaLabel: (view) => (view === 'year' ? 'Rinktis dieną' : 'Rinktis metus'),
  cancelButtonLabel: 'Atšaukti',
  clearButtonLabel: 'Išvalyti',
  okButtonLabel: 'Gerai',
  todayButtonLabel: 'Šiandien',
  nextStepButtonLabel: 'Toliau',
  datePickerToolbarTitle: 'Pasirink datą',
  dateTimePickerToolbarTitle: 'Pasirink datą ir laiką',
  timePickerToolbarTitle: 'Pasirink laiką',
  clockLabelText: (view, time) =>
    `Pasirink: ${lithuanianParts[view]}. ${time ? `Pasirinktas laikas: ${time}` : 'Laikas nepasirinktas'}`,
  // The abbreviation suits every number, while the full Lithuanian word would change its form with
  // it.
  hoursClockNumberText: (hours) => `${hours} val.`,
  minutesClockNumberText: (minutes) => `${minutes} min.`,
  secondsClockNumberText: (seconds) => `${seconds} sek.`,
  selectViewText: (view) => `Pasirink: ${lithuanianParts[view]}`,
  openDatePickerDialogue: (date) => (date ? `Pasirink datą, dabar ${date}` : 'Pasirink datą'),
  openTimePickerDialogue: (time) => (time ? `Pasirink laiką, dabar ${time}` : 'Pasirink laiką'),
  fieldClearLabel: 'Išvalyti',
  timeTableLabel: 'pasirink laiką',
  dateTableLabel: 'pasirink datą',
  // Repeats the letter for each digit of the format, so a year of four digits shows "mmmm" and one
  // of two digits "mm". Hindi has no placeholders of its own and keeps the library's.
  fieldYearPlaceholder: ({ digitAmount }) => 'm'.repeat(digitAmount),
  fieldMonthPlaceholder: () => 'mm',
  fieldDayPlaceholder: () => 'dd',
  fieldHoursPlaceholder: () => 'vv',
  empty: 'Tuščia',
}
