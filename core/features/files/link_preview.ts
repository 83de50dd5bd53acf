/**
 * Makes the preview of a link: the page's title, description and picture. Only the sender's host fetches the page; everybody
 * else sees the copy that is sent with the message.
 */
import type { LinkPreviewView } from '../../../src/core_bridge/core'
import { fetchPublic } from '../../../src/platform/host_operations'
import { isHarmlessPicture } from '../../../src/platform/picture_header'
import { longestInLink } from '../../model/attached'
import { fitPicture, type PictureNeeds } from '../../page/fit_picture'
import type { CallHost } from '../../page/store'

const link = /https?:\/\/[^\s<>"]+/i
/** Punctuation after an address, or the end of a text mark, isn't part of it. */
const trailing = /[.,;:!?'*_~|`]+$/
/** Links in spoilers and code get no preview. */
const hidden = /\|\|[\s\S]*?\|\||`[^`]*`/g

const count = (text: string, bracket: string) => text.split(bracket).length - 1

/** Removes what isn't part of an address at its end. A closing bracket is part of it only if the address also opens it. */
const withoutEnd = (address: string): string => {
  const open = { ')': '(', ']': '[', '}': '{' }[address.at(-1) ?? '']
  const isClosing = open !== undefined && count(address, address.at(-1) ?? '') > count(address, open)
  const shorter = isClosing ? address.slice(0, -1) : address.replace(trailing, '')
  return shorter === address ? address : withoutEnd(shorter)
}

/** The first link of a text. */
export const findLink = (text: string) => {
  const found = link.exec(text.replace(hidden, ' '))?.[0]
  return found && withoutEnd(found)
}

/** How much of a page is loaded. Only its head is read, which comes first. */
const mostOfPage = 512 * 1024
const mostOfPicture = 5 * 1024 ** 2

const pictureNeeds: PictureNeeds = {
  mostWidth: 720,
  mostHeight: 400,
  mostBytes: 100 * 1024,
  unreadable: 'bad picture',
  tooBig: 'The link preview is too big.',
}

const latin1 = new TextDecoder('latin1')

const textOf = (type: string, content: Uint8Array) => {
  const [, charset = 'utf-8'] = /charset=["']?([\w-]+)/i.exec(type + latin1.decode(content.subarray(0, 1024))) ?? []
  try {
    return new TextDecoder(charset).decode(content)
  } catch {
    return new TextDecoder().decode(content) // unknown charset
  }
}

/** The start of every tag that isn't read and can contain others: a small page can nest them so that parsing takes hours. */
const unusedTag = /<(?!!--|\/?(?:meta|title|script|style)\b)/gi

/** Reads how the page describes itself. `DOMParser` runs no scripts and loads nothing. */
const readHead = (html: string) => {
  const page = new DOMParser().parseFromString(`<body>${html.replace(unusedTag, '&lt;')}`, 'text/html')
  const meta = (...names: readonly string[]) => {
    for (const name of names) {
      const found = page
        .querySelector(`meta[property="${name}"], meta[name="${name}"]`)
        ?.getAttribute('content')
        ?.trim()
      if (found) return found
    }
    return ''
  }
  return {
    title: (meta('og:title', 'twitter:title') || (page.querySelector('title')?.textContent ?? '').trim()).slice(
      0,
      longestInLink.title,
    ),
    description: meta('og:description', 'twitter:description', 'description').slice(0, longestInLink.description),
    siteName: meta('og:site_name').slice(0, longestInLink.siteName),
    picture: meta('og:image', 'twitter:image'),
  }
}

const fetchPicture = async (host: CallHost, address: string) => {
  const answer = await host(fetchPublic, { address, mostBytes: mostOfPicture })
  if (!answer?.isWhole || !isHarmlessPicture(answer.content)) return undefined
  return fitPicture(answer.content, pictureNeeds)
}

export const previewLink = async (host: CallHost, address: string): Promise<LinkPreviewView | undefined> => {
  const page = await host(fetchPublic, { address, mostBytes: mostOfPage })
  if (!page || !/html/i.test(page.type)) return undefined
  const { title, description, siteName, picture } = readHead(textOf(page.type, page.content))
  if (title === '' && description === '') return undefined
  const shown =
    picture && URL.canParse(picture, page.address)
      ? await fetchPicture(host, new URL(picture, page.address).href).catch(() => undefined)
      : undefined
  return {
    address,
    title,
    description,
    siteName: siteName || new URL(page.address).host.replace(/^www\./, ''),
    picture: shown?.content ?? new Uint8Array(),
    pictureWidth: shown?.width ?? 0,
    pictureHeight: shown?.height ?? 0,
  }
}
