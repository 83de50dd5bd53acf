/** An amount of chips or points as people read it: narrow blanks, which no line breaks at, part the thousands. */
export const formatChips = (amount: number) => String(amount).replace(/\B(?=(\d{3})+$)/g, '\u202f')
