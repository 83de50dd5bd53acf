/**
 * Builds messages as the application shows them (`LineView`). Each one is cached in encoded form, and built again only when
 * something that it shows has changed.
 */

import { LineView, type ReactionView, type ReplyView } from '../../../src/core_bridge/core'
import { encode } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { authorThen, ChannelRight, type Community, mayPin, presentRights } from '../../model/community'
import { mentionedIn } from '../../model/mentions'
import { nameIn } from '../../model/names'
import { member, mostNewcomers, textContent } from '../../model/rows'
import type { Reacted, Said } from '../../model/said'
import type { ChannelCopy } from '../../page/channel_copy'
import { fingerprint } from '../../page/fingerprint'
import { isHiddenByFilter } from '../../page/hidden'
import { attachedViews, quotedKind } from '../../page/records/attached'
import { colorIn, withNames } from '../../page/records/people'
import type { Session } from '../../page/session'
import { mentionsMe } from '../../page/unread'
import { pin } from '../pins/model'

export interface BuiltLine {
  readonly bytes: Uint8Array
  readonly fingerprint: number
}

interface CachedLine extends BuiltLine {
  readonly madeFrom: readonly unknown[]
  readonly people: readonly unknown[]
  /** `community.version` when `people` was last compared. While it is the same, nothing about people has changed. */
  version: number
}

const same = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((one, i) => one === b[i])

class Lines {
  /** An edited message is a new object, so it gets a new line. */
  readonly #cache = new WeakMap<Said, CachedLine>()

  constructor(private readonly session: Session) {}

  build(channel: ChannelCopy, all: readonly Said[]): readonly BuiltLine[] {
    const { me } = this.session
    const now = this.session.now(channel.community.id)
    const rights = presentRights(channel.community, channel.channelId, me, now)
    // shown times depend on the difference of the clocks, which changes when the page's clock is corrected
    const clockAhead = this.session.nodeOf(channel.community.id)?.copy.clockAhead
    return all.map((said) => this.#line(channel, said, [rights, clockAhead]))
  }

  #line(channel: ChannelCopy, said: Said, forAll: readonly unknown[]): BuiltLine {
    const { community } = channel
    const { replyTo } = said.content
    const reactions = channel.reactions(said)
    const replied = replyTo === '' ? undefined : channel.get(replyTo)
    const madeFrom = [...forAll, reactions, replied, channel.replyCount(said.id), channel.rows.get(pin, said.id)]
    const cached = this.#cache.get(said)
    const unchanged = cached !== undefined && same(cached.madeFrom, madeFrom)
    if (unchanged && cached.version === community.version) return cached
    const people = this.#people(channel, said, reactions)
    if (unchanged && same(cached.people, people)) {
      cached.version = community.version
      return cached
    }
    const bytes = encode(LineView, this.view(channel, said))
    const built = { bytes, fingerprint: fingerprint(bytes), madeFrom, people, version: community.version }
    this.#cache.set(said, built)
    return built
  }

  /** Everything about people and rights that shows in a line. */
  #people(channel: ChannelCopy, said: Said, reactions: readonly Reacted[]) {
    const { authorId, content } = said
    const { community, channelId } = channel
    const replied = channel.get(content.replyTo)
    const { botKind, mayCallEverybody } = authorThen(community, channelId, said)
    const involved = new Set([
      authorId,
      replied?.authorId ?? content.replyAuthorId,
      ...mentionedIn(content.text),
      ...mentionedIn(replied?.content.text ?? ''),
      ...reactions.map((one) => one.authorId),
    ])
    return [
      mayPin(community, channelId, this.session.me),
      botKind,
      mayCallEverybody,
      community.get(member, authorId)?.botKind,
      this.#isGone(community, said),
      isHiddenByFilter(this.session, channel, said),
      replied && isHiddenByFilter(this.session, channel, replied),
      replied && this.session.isBlocked(replied.authorId),
      ...[...involved].flatMap((userId) => [nameIn(community, userId), colorIn(community, userId)]),
    ]
  }

  view(channel: ChannelCopy, written: Said): LineView {
    const { session } = this
    const hidden = isHiddenByFilter(session, channel, written)
    const said = hidden ? { ...written, content: textContent('') } : written
    const reactions = channel.reactions(said)
    const replied = channel.get(said.content.replyTo)
    const { me } = session
    const { community, channelId } = channel
    const { id, authorId, sentAt, editedAt, withdrawn, content, isCopied } = said
    const rights = presentRights(community, channelId, me, session.now(community.id))
    const mentioned = mentionedIn(content.text)
    const mine = authorId === me
    const { botKind, mayCallEverybody } = authorThen(community, channelId, said)
    const manages = (rights & ChannelRight.manageMessages) !== 0
    return {
      authorId,
      authorName: nameIn(community, authorId),
      authorColor: colorIn(community, authorId),
      text: content.text,
      unreadable: said.unreadable,
      mine,
      mentionsMe: !withdrawn && mentionsMe(session, channel, said),
      mentions: mentioned.flatMap((userId) =>
        userId === 'everyone' ? [] : { userId, name: nameIn(community, userId) },
      ),
      mentionsEveryone: !isCopied && mayCallEverybody && mentioned.includes('everyone'),
      id,
      sentAt: session.toPageTime(community.id, sentAt),
      ...attachedViews({ communityId: community.id, channelId, messageId: id }, content, reactions, me),
      replyCount: channel.replyCount(id),
      // an altered node could leave out `editedAt`
      edited: editedAt > 0 || content.isEdited,
      editedAt: session.toPageTime(community.id, editedAt),
      withdrawn,
      canEdit: mine && !withdrawn && !isCopied && !content.missedCall && (rights & ChannelRight.send) !== 0,
      canDelete: !withdrawn && (mine || manages),
      reactions: this.#reactions(channel, reactions),
      reply: content.replyTo === '' || isCopied ? undefined : this.#reply(channel, said, replied),
      pinned: channel.rows.get(pin, id) !== undefined,
      canPin: !withdrawn && mayPin(community, channelId, me),
      hidden,
      missedCall: content.missedCall,
      botKind,
      // only bots that are members can offer buttons, though an altered page could send some
      buttons: !community.get(member, authorId)?.botKind ? [] : content.buttons.map((label) => ({ id: label, label })),
      fromFollowedChannel: isCopied,
      newcomers: [
        ...content.newcomers.map((userId) => nameIn(community, userId)),
        ...(content.newcomers.length === mostNewcomers ? ['…'] : []),
      ].join(', '),
      tagIds: content.tags,
      authorIsGone: this.#isGone(community, said),
    }
  }

  /**
   * Whether to mark the author as somebody who isn't a member. An altered node could pass on messages of a stranger who has the
   * name of a member: the mark shows that. In a conversation of two nobody else can write.
   */
  #isGone(community: Community, { authorId, author, isCopied }: Said) {
    const isMember = authorId === this.session.me || community.get(member, authorId) !== undefined
    // bots have a mark of their own
    if (isMember || isCopied || author?.botKind || community.about?.kind === 'direct') return false
    // until all members of a large community have arrived, the author may be one of them; groups are small
    return (
      community.about?.kind === 'group' || this.session.nodeOf(community.id)?.copy.hasAllMembers(community) === true
    )
  }

  /** Emoji in the order in which they were first used, each person once. Votes have none. */
  #reactions({ community }: ChannelCopy, reactions: readonly Reacted[]): readonly ReactionView[] {
    const people = new Map<string, Set<string>>()
    for (const { emoji, authorId } of reactions)
      if (emoji !== '') people.set(emoji, (people.get(emoji) ?? new Set()).add(authorId))
    return [...people].map(([emoji, ids]) => ({
      emoji,
      count: ids.size,
      mine: ids.has(this.session.me),
      personNames: [...ids].map((userId) => nameIn(community, userId)),
      personIds: [...ids],
    }))
  }

  #reply(channel: ChannelCopy, { content }: Said, found: Said | undefined): ReplyView {
    const { community } = channel
    const isSeen = found && !isHiddenByFilter(this.session, channel, found) && !this.session.isBlocked(found.authorId)
    const replied = isSeen ? found : undefined
    // `replyAuthorId` comes from the page that wrote the reply, and may name the wrong person
    const authorId = replied?.authorId ?? content.replyAuthorId
    return {
      messageId: content.replyTo,
      authorId,
      authorName: nameIn(community, authorId),
      authorColor: colorIn(community, authorId),
      text: withNames(community, replied?.content.text ?? ''),
      kind: !replied ? 'missing' : replied.withdrawn ? 'deleted' : quotedKind(replied.content),
    }
  }
}

export const linesOf = part((session: Session) => new Lines(session))
