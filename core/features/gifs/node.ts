/**
 * Searches and loads GIFs from a service for which the node's operator has a key. Pages get everything through the node,
 * pictures included, so the service learns what is searched, but not by whom.
 */
import { fetchFromWeb } from '../../../host/system/web'
import type { GifItemView } from '../../../src/core_bridge/core'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { minuteMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import { Fetching } from '../../node/fetching'
import { anybody } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { lengthOf, offersGifs, readGif, searchGifs } from '../../protocol/file_operations'

const timeoutMs = 8000
const largestAnswer = 2 * 1024 ** 2
const largestGif = 5 * 1024 ** 2
/** How many GIFs stay in memory. People who read the same channel load the same ones. */
const mostCached = 24
const gifsOnPage = 24
const searchesAMinute = 60
/** For one network address, since anybody can create many accounts, and the key allows only so many for the whole node. */
const searchesFromAddress = 300
const gifsAMinute = 600
const tooMany = 'too many GIF requests; wait a minute'

/** The service has each GIF in several sizes, and each size in several formats. */
interface Rendition {
  readonly url: string
  readonly width: number
  readonly height: number
}
type Size = Readonly<Partial<Record<'webp' | 'gif', Rendition>>>

interface Found {
  readonly id: number | string
  readonly title?: string
  /** Advertisements have none. */
  readonly file?: Readonly<Partial<Record<'hd' | 'md' | 'sm' | 'xs', Size>>>
}

interface Answer {
  readonly data: { readonly data: readonly Found[]; readonly has_next?: boolean }
}

const renditionOf = (...sizes: readonly (Size | undefined)[]) =>
  sizes.flatMap((size) => size?.webp ?? size?.gif ?? []).at(0)

const itemOf = ({ id, title, file }: Found): GifItemView | undefined => {
  const whole = renditionOf(file?.md, file?.hd, file?.sm)
  const small = renditionOf(file?.sm, file?.xs, file?.md)
  if (!whole || !small) return undefined
  const { url: address, width, height } = whole
  return { id: String(id), title: String(title ?? ''), address, preview: small.url, width, height }
}

export const serveGifs = (node: HomeNode) => {
  const { rates, settings } = node
  const { gifKey, gifService } = settings
  const cached = new Map<string, Promise<Buffer>>()

  const isOfService = (address: string) => {
    if (!URL.canParse(address)) return false
    const { origin, protocol, hostname } = new URL(address)
    return origin === new URL(gifService).origin || (protocol === 'https:' && /(^|\.)klipy\.com$/.test(hostname))
  }

  /** The configured service may be on a private network, other addresses may not. */
  const limitsFor = (address: string, mostBytes: number) => {
    const allowsPrivate = new URL(address).origin === new URL(gifService).origin
    return { mostBytes, timeoutMs, allowsPrivate }
  }

  const fetchGif = async (address: string, who: SignedIn) => {
    rates.demand(`${who.accountId} wants GIFs`, gifsAMinute, minuteMs, tooMany)
    const fetching = new Fetching(node.memory, who)
    const answer = await fetching
      .fetch(address, limitsFor(address, largestGif))
      .catch(() => refuse(fetching.isOutOfMemory ? tooMany : 'GIF unreachable'))
      .finally(() => {
        fetching.held = 0
      })
    // the service may have redirected to another address
    demand(answer.ok && isOfService(answer.address), 'GIF unreachable')
    demand(answer.isWhole, 'GIF too big')
    demand(readPictureHeader(answer.content) !== undefined, 'GIF unreachable')
    return answer.content
  }

  const gif = (address: string, who: SignedIn) => {
    const content = cached.get(address) ?? fetchGif(address, who)
    cached.delete(address)
    cached.set(address, content)
    content.catch(() => cached.delete(address))
    const [oldest] = cached.keys()
    if (cached.size > mostCached && oldest !== undefined) cached.delete(oldest)
    return content
  }

  node.answer(offersGifs, anybody, () => gifKey !== '')

  node.answer(searchGifs, anybody, async ({ stickers, query, page }, { accountId, from: networkAddress }) => {
    demand(gifKey !== '', "GIFs aren't set up on this node")
    demand(query.length <= 200, 'search too long')
    rates.demand(`${accountId} searches GIFs`, searchesAMinute, minuteMs, tooMany)
    rates.demand(`${networkAddress} searches GIFs`, searchesFromAddress, minuteMs, tooMany)
    const wanted = query === '' ? 'trending' : 'search'
    const address = new URL(
      `/api/v1/${encodeURIComponent(gifKey)}/${stickers ? 'stickers' : 'gifs'}/${wanted}`,
      gifService,
    )
    address.search = String(
      new URLSearchParams({ q: query, page: String(page), per_page: String(gifsOnPage), content_filter: 'medium' }),
    )
    try {
      const answer = await fetchFromWeb(address.href, limitsFor(address.href, largestAnswer))
      const { data } = JSON.parse(answer.content.toString()) as Answer
      const items = data.data.flatMap((found) => itemOf(found) ?? []).filter((item) => isOfService(item.address))
      return { items, more: data.has_next === true }
    } catch {
      return refuse('GIF service unreachable')
    }
  })

  node.answer(readGif, anybody, async ({ address, from, most }, who) => {
    demand(isOfService(address), 'not a GIF address')
    const content = await gif(address, who)
    return { size: content.length, piece: content.subarray(from, from + lengthOf(most)) }
  })
}
