/** The HTTP interface for programs of API bots. Actions have the same names and fields as blocks. */
import { CoreError, isRefusal } from '../../../src/core_bridge/native_core'
import { ChannelRight, channelRights, channelsInOrder, everyone } from '../../model/community'
import { profile, role } from '../../model/rows'
import { minuteMs } from '../../model/times'
import type { HomeNode } from '../../node/home_node'
import type { HttpAnswer, HttpPath, HttpRequest } from '../../node/http'
import { digestId } from '../../node/signatures'
import { ApiBot } from './api_bot'
import { perform } from './bot_actions'
import { bots } from './bots'
import { blockNotation } from './language/blocks'
import { isRecord } from './language/sentence'
import type { BotAction } from './language/world'
import { botWithSecret } from './secrets'

/**
 * Passed to `body` as its limit when `/bot/do` reads a request.
 */
const largestBody = 64 * 1024
const longestWaitMs = 30_000
/**
 * Counted per bot, since the key contains its id: connections of the same bot share the 600, which
 * is ten a second on average.
 */
const requestsAMinute = 600
/**
 * Also the mark by which `withCaller` tells this refusal from others, so `demand` and `isRefusal`
 * have to get the same text.
 */
const tooFast = 'the bot is sending too many messages'

const json = (value: unknown, status = 200): HttpAnswer => ({
  status,
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(value),
})

/** The bot whose token the request contains. A token is made of the bot's id and its secret. */
const callerOf = (node: HomeNode, { headers }: HttpRequest) => {
  // A missing or malformed header matches nothing, so id and secret become empty and the lookup
  // goes on with these.
  const [, id = '', secret = ''] = /^Bearer ([a-z2-7]{26})\.([\w-]{43})$/.exec(headers.authorization ?? '') ?? []
  // The secret is checked for the kind 'api' before the bot is looked up, and `instanceof` then
  // narrows the result to the class that has `next`.
  const runningBot = botWithSecret(node, 'api', id, secret) && bots(node).find(id)
  return runningBot instanceof ApiBot ? runningBot : undefined
}

/**
 * Wraps a handler so that it runs only for a known bot within its rate, and so that refusals
 * thrown anywhere in it become JSON answers.
 */
const withCaller =
  (answer: (caller: ApiBot, request: HttpRequest) => Promise<HttpAnswer>): HttpPath['answer'] =>
  async (request, node) => {
    const caller = callerOf(node, request)
    if (!caller) return json({ error: 'log in first' }, 401)
    try {
      // Inside the `try`, since its refusal has to reach the `catch` to become a 429.
      node.rates.demand(`${caller.bot.id} asks`, requestsAMinute, minuteMs, tooFast)
      return await answer(caller, request)
    } catch (error) {
      // Only a CoreError carries a message meant for the program. Other errors are thrown on, to
      // whoever called the path.
      if (!(error instanceof CoreError)) throw error
      const isTooFast = isRefusal(error, tooFast)
      const refusal = json({ error: error.message }, isTooFast ? 429 : 403)
      // 60 seconds are the same minute in which the requests are counted.
      return isTooFast ? { ...refusal, headers: { ...refusal.headers, 'Retry-After': '60' } } : refusal
    }
  }

/** Rules write ids with a sign before them. Programs may send it or leave it out. */
const withSign = (sign: string, value: unknown) => `${sign}${String(value).replace(/^[#@]/, '')}`

/**
 * Spread before the request's own fields, so these win. With it, `{"kind":"send","text":"Hi"}`
 * need not name buttons or a channel.
 */
const defaults = { text: '', buttons: [], emoji: null, channel: null, options: [], minutes: 10 }
/**
 * The element type makes the compiler refuse a name that is no action, while the wider
 * `ReadonlySet<string>` lets `has` take any kind.
 */
const actionKinds: ReadonlySet<string> = new Set<BotAction['kind']>([
  ...(['send', 'reply', 'react', 'dm', 'add_role', 'remove_role', 'timeout', 'delete_message', 'poll'] as const),
])

/**
 * The notation is checked first, which makes `kind` readable. Blocks that are valid but not in the
 * set, and so not open to programs, fail at the second check.
 */
const isAction = (value: unknown): value is BotAction => blockNotation.is(value) && actionKinds.has(value.kind)

/** Makes an action of a request. Missing fields get the values of `defaults`. Undefined if it isn't an action. */
const actionIn = (request: Readonly<Record<string, unknown>>) => {
  const { channel, role: named, ...others } = request
  const action: unknown = {
    ...defaults,
    ...others,
    ...(channel !== undefined && { channel: withSign('#', channel) }),
    ...(named !== undefined && { role: withSign('@', named) }),
  }
  return isAction(action) ? action : undefined
}

/**
 * Anything but a string counts as no id, so "#abc" gives "abc" and a number gives an empty text.
 */
const idIn = (value: unknown) => (typeof value === 'string' ? value.replace(/^[#@]/, '') : '')

export const botPaths: readonly HttpPath[] = [
  {
    method: 'GET',
    path: '/bot',
    answer: withCaller(async ({ bot }) => {
      const { community, id } = bot
      if (!community) throw new CoreError('unknown community')
      // Voice channels, and channels in which the bot has no rights, are left out of the list.
      const channels = channelsInOrder(community).flatMap(([channelId, { name, isVoice }]) => {
        const rights = isVoice ? 0 : channelRights(community, channelId, id)
        // The rights are bits of one number, so a channel that the bot may see but not write in is
        // listed with `canSend` false.
        return rights === 0 ? [] : { id: channelId, name, canSend: (rights & ChannelRight.send) !== 0 }
      })
      // Rows have text as their ids. They become numbers here so that the filter below can compare
      // them with `everyone`.
      const roles = [...community.all(role)].map(([roleId, { name }]) => ({ id: Number(roleId), name }))
      return json({
        id,
        name: community.get(profile, id)?.profile.name,
        community: community.about?.name,
        channels,
        roles: roles.filter((one) => one.id !== everyone),
      })
    }),
  },
  {
    method: 'GET',
    path: '/bot/events',
    answer: withCaller(async (caller, { query, gone }) => {
      // Without `after`, or with one that isn't a number, `|| 0` makes it 0: "abc" gives NaN, then
      // 0.
      const after = Number(query.get('after') ?? 0) || 0
      return json({ events: await caller.next(after, longestWaitMs, gone) })
    }),
  },
  {
    method: 'POST',
    path: '/bot/do',
    answer: withCaller(async ({ bot }, { body }) => {
      let request: unknown
      try {
        request = JSON.parse(await body(largestBody))
      } catch (error) {
        // Broken JSON leaves `request` undefined and gets the 400 below. A refusal by `body` goes
        // on to `withCaller`.
        if (!(error instanceof SyntaxError)) throw error
      }
      const action = isRecord(request) ? actionIn(request) : undefined
      if (!isRecord(request) || !action) {
        return json({ error: 'the kind is unknown, or one of its fields is missing or wrong' }, 400)
      }
      // as if a message with these ids had caused the action
      const event = {
        kind: 'message' as const,
        memberId: idIn(request.member),
        channelId: idIn(request.channel),
        messageId: idIn(request.message),
        text: '',
        ...(idIn(request.conversation) && { conversationId: idIn(request.conversation) }),
      }
      // if a program repeats a request with the same id, the message is there only once
      const id = typeof request.id === 'string' ? digestId(`${bot.id} ${request.id}`) : undefined
      if (await perform(bot, action, event, id)) return { status: 204 }
      return json({ error: 'nothing was done: a text is empty, or the message or member does not exist' }, 400)
    }),
  },
]
