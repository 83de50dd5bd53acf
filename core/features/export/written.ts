/** Writes a channel's exported messages as text and as a web page. */
import { escaped } from '../../model/web_text'

export interface WrittenMessage {
  readonly id: string
  readonly author: string
  readonly authorId: string
  readonly sentAt: string
  readonly text: string
  /** For a reply in a thread: the id of the thread's first message. */
  readonly thread?: string
  /** The id of the message to which this one replies. */
  readonly answers?: string
  /** Paths in the archive of files that the exporting person posted; of other people's files only the names. */
  readonly files?: readonly string[]
}

const headOf = ({ author, sentAt }: WrittenMessage) => `${sentAt.slice(0, 16).replace('T', ' ')} UTC  ${author}`

/** Indents a message's text, so that no line of it can pass for the heading of another message. */
const indented = (text: string) => text.replace(/^(?=.)/gm, '    ')

export const asText = (messages: readonly WrittenMessage[]) =>
  messages
    .map((one) => [headOf(one), indented([one.text, ...(one.files ?? [])].filter(Boolean).join('\n'))].join('\n'))
    .join('\n\n')

const addressOf = (path: string) => path.split('/').map(encodeURIComponent).join('/')

/** A link to a file in the archive, or the name of one that isn't there. `up` leads from the page to the archive's top. */
const fileLine = (path: string, up: string) =>
  path.startsWith('files/')
    ? `<p><a href="${escaped(up + addressOf(path))}">${escaped(path.slice('files/'.length))}</a></p>`
    : `<p>${escaped(path)}</p>`

const style =
  'body{max-width:46rem;margin:2rem auto;padding:0 1rem;font:1rem/1.5 system-ui,sans-serif;color-scheme:light dark}' +
  'p{margin:0;white-space:pre-wrap;overflow-wrap:anywhere}h2{margin:1.2rem 0 0;font-size:.85rem}'

export const webPage = (title: string, body: string) =>
  `<!doctype html>\n<meta charset="utf-8">\n<meta name="viewport" content="width=device-width">\n` +
  `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">\n` +
  `<title>${escaped(title)}</title>\n<style>${style}</style>\n<h1>${escaped(title)}</h1>\n${body}\n`

export const asWebPage = (title: string, messages: readonly WrittenMessage[], up: string) =>
  webPage(
    title,
    messages
      .map((one) => {
        const files = (one.files ?? []).map((path) => fileLine(path, up))
        return [`<h2>${escaped(headOf(one))}</h2>`, `<p dir="auto">${escaped(one.text)}</p>`, ...files].join('\n')
      })
      .join('\n'),
  )

export const linkList = (pages: readonly { readonly title: string; readonly path: string }[]) =>
  pages.map(({ title, path }) => `<p><a href="${escaped(addressOf(path))}">${escaped(title)}</a></p>`).join('\n')
