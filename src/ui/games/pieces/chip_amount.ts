/** Formats an amount of chips or points, with narrow spaces between the thousands at which lines don't break. */
export const formatChips = (amount: number) => String(amount).replace(/\B(?=(\d{3})+$)/g, '\u202f')
