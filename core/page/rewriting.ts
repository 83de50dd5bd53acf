/**
 * Writes messages again at a community's keeper. They were written at a former node, which was restored from a backup from
 * before the community moved away: such a node accepts messages until the owner's page closes the community there.
 */
import { deleteMessage } from '../../src/core_bridge/core'
import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { encode } from '../../src/core_bridge/wire'
import { peopleReading } from '../model/community'
import { channelScope } from '../model/kind'
import { Content, message, reaction, reply, vote } from '../model/rows'
import { type Reacted, reactionContent, type Said, voteContent } from '../model/said'
import { communityMoved, compareWritten, editionOf, mostCompared } from '../protocol/moving_operations'
import type { ChannelCopy } from './channel_copy'
import type { NodeClient } from './node_client'
import type { ChannelPlace, Session } from './session'

/** How many of a channel's newest messages are compared. While the keeper lacks even the oldest of them, more are compared. */
const comparedCounts = [50, 500, 5000]

const kindOfSaid = ({ threadId }: Said) => (threadId === '' ? message : reply).number
const kindOfAnswer = ({ emoji }: Reacted) => (emoji === '' ? vote : reaction).number

/** Ignores it if the keeper refuses a change. Lost connections and another move of the community still count as errors. */
const unlessRefused = async (done: Promise<unknown>) => {
  try {
    await done
  } catch (error) {
    if (!(error instanceof CoreError) || error instanceof ConnectionLost || isRefusal(error, communityMoved))
      throw error
  }
}

/** One channel, as it is at the restored node and at the keeper. */
class ChannelToRewrite {
  constructor(
    private readonly session: Session,
    private readonly from: NodeClient,
    private readonly written: ChannelCopy,
    private readonly place: ChannelPlace,
    /**
     * The ids of messages that the person deleted on this device. Only these are deleted at the keeper: deletions aren't
     * signed, so the former node could invent some, and have members delete everything they wrote.
     */
    private readonly deleted: ReadonlySet<string>,
  ) {}

  async rewrite() {
    const { missing, outdated } = await this.#compare()
    const { said, answers } = this.#own
    for (const one of said) {
      if (missing.has(one.id) && !one.withdrawn) await this.#sendAgain(one)
      if (!outdated.has(one.id)) continue
      if (!one.withdrawn) await unlessRefused(this.#edit(one))
      else if (this.deleted.has(one.id)) await unlessRefused(this.#delete(one))
    }
    for (const one of answers) if (missing.has(one.id) || outdated.has(one.id)) await unlessRefused(this.#answer(one))
  }

  /** The messages, reactions and votes of this account that memory holds, oldest first. */
  get #own() {
    const all = [...this.written.after(0)].reverse()
    const isOwn = ({ authorId }: Said | Reacted) => authorId === this.session.me
    return {
      said: all.filter((one) => isOwn(one) && !one.isCopied && !one.unreadable),
      answers: all.flatMap((one) => this.written.reactions(one).filter(isOwn)),
    }
  }

  get #ids() {
    return { communityId: this.place.community.id, channelId: this.place.channel.channelId }
  }

  async #compare() {
    const missing = new Set<string>()
    const outdated = new Set<string>()
    for (const count of comparedCounts) {
      await this.written.loadNewest(count)
      const latest = this.written.latest(count)
      // compared too, whoever wrote it: if the keeper has it, both nodes have the same messages before it
      const oldest = latest.slice(0, 1)
      const { said, answers } = this.#own
      const written = [
        ...answers.map((one) => ({ kind: kindOfAnswer(one), id: one.id, edition: one.edition })),
        ...[...said, ...oldest].map((one) => ({
          kind: kindOfSaid(one),
          id: one.id,
          edition: editionOf(one),
        })),
      ]
      if (written.length === 0) break
      const found = await this.place.node.ask(compareWritten, { ...this.#ids, written: written.slice(-mostCompared) })
      for (const id of found.missing) missing.add(id)
      for (const id of found.older) outdated.add(id)
      if (latest.length < count || !oldest.some(({ id }) => missing.has(id))) break
    }
    return { missing, outdated }
  }

  async #sendAgain({ id: localId, threadId, content, key: formerKey }: Said) {
    const { outbox, files } = this.session
    if (outbox.queued.some((one) => one.localId === localId)) return
    await unlessRefused(files.prepareAgain(this.from, { ...this.#ids, messageId: localId }, content))
    const readers = [...peopleReading(this.written.community, this.written.channelId)]
    await outbox.add({ ...this.#ids, localId, threadId, content, formerKey }, readers)
  }

  #delete({ id: messageId }: Said) {
    return this.place.node.change(deleteMessage, { ...this.#ids, messageId })
  }

  async #edit(said: Said) {
    const { node, community, channel } = this.place
    const { id, born, threadId, content, key } = said
    await node.copySingle(channel, [born])
    await node.write({
      community,
      channelId: channel.channelId,
      id,
      belongsTo: threadId,
      kind: kindOfSaid(said),
      content: encode(Content, content),
      edits: true,
      nextEdition: () => Math.max(said.edition, (channel.get(id)?.edition ?? 0) + 1),
      messageKey: key || undefined,
    })
  }

  #answer(answer: Reacted) {
    const { node, community, channel } = this.place
    const { id, messageId, emoji, choices, edition, pollMark } = answer
    const here = channel.get(messageId)
    const there = this.written.get(messageId)
    // a message that its author has written again has another key
    const answered = here?.key && here.authorId === there?.authorId ? here : there
    return node.write({
      community,
      channelId: channel.channelId,
      id,
      belongsTo: messageId,
      kind: kindOfAnswer(answer),
      content: emoji === '' ? voteContent(choices, pollMark) : reactionContent(emoji),
      nextEdition: () => edition,
      messageKey: answered?.key || undefined,
    })
  }
}

export const rewriteAtKeeper = async (session: Session, from: NodeClient, to: NodeClient, communityId: string) => {
  const community = to.copy.communities.get(communityId)
  const deleted = await session.verdicts.decidedAbout(from, communityId, deleteMessage)
  for (const written of from.copy.channels.values()) {
    const channel = to.copy.channels.get(channelScope(communityId, written.channelId))
    if (!community || !channel || written.community.id !== communityId) continue
    // an older keeper can't compare: that mustn't keep the account from leaving the restored node
    await unlessRefused(
      new ChannelToRewrite(session, from, written, { node: to, community, channel }, deleted).rewrite(),
    )
  }
}
