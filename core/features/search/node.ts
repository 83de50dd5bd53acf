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
import { demand } from '../../node/rules'
import { mostHits, searchOpen } from './model'

const longestQuery = 200
const mostNamed = 20
/** Pages search again with each letter that is typed. */
const searchesAMinute = 300

/** The ids of members with such a name: texts mention people by their ids. */
const namedLike = (community: Community, word: string) => {
  const found: string[] = []
  for (const id of community.all(member).keys()) {
    if (normalized(nameIn(community, id)).includes(word) && found.push(id) >= mostNamed) break
  }
  return found
}

export const serveSearch = (node: HomeNode) => {
  const { rows, changes, rates } = node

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
    const sought = query.split(/\s+/).flatMap((word) => {
      const words = wordsIn(word)
      return words.length === 0 ? [] : [[words, ...namedLike(community, normalized(word)).map((id) => [id])]]
    })
    if (open.length === 0 || sought.length === 0) return []
    return rows.search(open, sought, mostHits).map(({ scope, row: { kind, id, value, born, changed } }) => ({
      channelId: parseScope(scope).channelId ?? '',
      row: { kind, id, value: value ?? undefined, born, changed },
    }))
  })
}
