/** The messages about problems in rules. The editor translates them. */
export const problems = {
  unreadable: (example: string) => `This line can't be read. An example: ${example}`,
  notAtTheEdge: 'This begins a rule: it belongs at the left edge.',
  notUnderAnything: 'This belongs under a "when", an "if" or an "otherwise", one level deeper.',
  otherwiseAlone: 'An "otherwise" needs an "if" above it, on the same level.',
  unchosen: 'Something here still has to be chosen.',
  empty: 'Something here is still empty.',
  noWord: 'This must be one word, of letters and digits.',
  // Both ends are allowed: with 5 and 10080, 4 is refused and 5 accepted.
  notBetween: (least: number, most: number) => `The number must be between ${least} and ${most}.`,
  // A text of exactly `most` is accepted. The count is `length`, in which 👍 takes 2.
  tooLong: (most: number) => `A text here is longer than ${most} characters.`,
  // Counts the texts in a list; an empty list passes if `least` is 0.
  notSoMany: (least: number, most: number) => `There must be ${least} to ${most} of these.`,
  noMessage: 'There is no message here to react to or delete.',
} as const
