/** Links that the person opens with Velwyn: `npm start -- velwyn://…`. They wait until the application asks for them. */
import { Mailbox } from './mailbox'

const mostWaiting = 16
export const longestLink = 4096

export const isLink = (text: string) => /^velwyn:/i.test(text) && text.length <= longestLink

export const linkMailbox = () => new Mailbox<string>(mostWaiting)

/** Sends a link to the host that is already running. Resolves with false if that has no window to show it in. */
export const handOverLink = async (address: string, link: string) => {
  try {
    return (await fetch(new URL('link', address), { method: 'POST', body: link })).ok
  } catch {
    return false // that host is just ending
  }
}
