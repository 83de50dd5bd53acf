/** A website's request to sign the person in: velwyn://web-login?site=…&base=…&code=… */

export interface WebLoginLink {
  readonly site: string
  /** The path on that site, or empty. */
  readonly base: string
  /** Eight letters or digits, with or without a dash in the middle. */
  readonly code: string
}

export const parseWebLoginLink = (text: string): WebLoginLink | undefined => {
  const link = URL.canParse(text.trim()) ? new URL(text.trim()) : undefined
  if (link?.protocol !== 'velwyn:' || link.hostname.toLowerCase() !== 'web-login') return undefined
  const read = (name: string) => link.searchParams.get(name) ?? ''
  const site = read('site')
  const code = read('code').trim()
  return site && /^[0-9a-z]{4}-?[0-9a-z]{4}$/i.test(code) ? { site, base: read('base'), code } : undefined
}
