/** Searches the channels that the node can read and the person can see. */
import { ChannelRight, type Community, mayInChannel } from '../../model/community'
import { channelScope, parseScope } from '../../model/kind'
import { nameIn } from '../../model/names'
import { channel, member } from '../../model/rows'
import { normalized, wordsIn } from '../../model/searched'
import { minuteMs } from '../../model/times'
import { members } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { repeatEvery } from '../../node/repeat_every'
import { sizeOf } from '../../node/rows'
import { demand } from '../../node/rules'
import { mostHits, searchOpen } from './model'

const longestQuery = 200
/** Of all hits together. Somebody may have written many large messages with common words, and lines may be slow. */
const mostBytes = 512 * 1024
const mostNamed = 20
/** Among how many members names are searched. Somebody may have moved a community here that has millions. */
const mostSearched = 20_000
/** Each further word takes the search index as long as the first. */
const mostWords = 10
/** Pages search again with each letter that is typed. */
const searchesAMinute = 300

/** Finds the ids of members by parts of their names, since texts mention people by their ids. */
const findNamed = (community: Community) => {
  const ids = [...community.all(member).keys()].slice(0, mostSearched)
  const names = ids.map((id) => ({ id, name: normalized(nameIn(community, id)) }))
  return (word: string) => names.filter(({ name }) => name.includes(word)).slice(0, mostNamed)
}

export const serveSearch = (node: HomeNode) => {
  const { rows, changes, rates } = node

  // removes the words of deleted messages from the search index, in parts, so that others needn't wait
  repeatEvery(minuteMs, () => {
    const tidy = () => changes.make(() => rows.tidyWords()).then((more) => more && setTimeout(tidy, 100).unref())
    tidy().catch(console.error)
  })

  node.answer(searchOpen, members, ({ query }, { community }, who) => {
    demand(query.length <= longestQuery, 'too large')
    rates.demand(`${who.accountId} searches`, searchesAMinute, minuteMs, 'too many requests; slow down')
    const open = [...community.all(channel)].flatMap(([id, { encrypted }]) =>
      !encrypted && mayInChannel(community, id, who.accountId, ChannelRight.view) ? channelScope(community.id, id) : [],
    )
    if (open.length === 0) return []
    const named = findNamed(community)
    // a message has a word if it contains it, or mentions a member with such a name
    const sought = [...new Set(query.split(/\s+/))].slice(0, mostWords).flatMap((word) => {
      const words = wordsIn(word)
      if (words.length === 0) return []
      const mentions = named(normalized(word)).map(({ id }) => [id])
      return [[words, ...mentions]]
    })
    if (sought.length === 0) return []
    let bytesLeft = mostBytes
    const hits = rows.search(open, sought, mostHits).filter(({ row }) => {
      bytesLeft -= sizeOf(row)
      return bytesLeft > 0
    })
    return hits.map(({ scope, row: { kind, id, value, born, changed } }) => ({
      channelId: parseScope(scope).channelId ?? '',
      row: { kind, id, value: value ?? undefined, born, changed },
    }))
  })
}
