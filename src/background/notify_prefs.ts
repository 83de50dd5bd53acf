/** What the person wants to be told about, and which new messages that lets through. */
import { observable, observableRef, runInAction } from 'mobx'
import type { NewMessageView } from '../core_bridge/core'
import { recall, remember, valuesIn } from '../core_bridge/memory'
import { channelMuteKey, communityMuteKey, isMuted } from './mutes'

type NotifyLevel = 'all' | 'mentions' | 'off'

class NotifyPrefs {
  @observable accessor level: NotifyLevel = 'mentions'
  /** Notifications of the system, while the window isn't in front. */
  @observable accessor system = true
  /** Banners while it is. */
  @observable accessor inApp = true
  /** Notifications show what was written. */
  @observable accessor preview = true
  /** Tells of people who join a voice channel. */
  @observable accessor voice = false
  /** Tells of new members of one's own communities. */
  @observable accessor joins = true
  /** Levels of single communities, by id; the others follow `level`. */
  @observableRef accessor communities: ReadonlyMap<string, string> = new Map()
}

export const Background = { prefs: new NotifyPrefs() }

const levelOf = (stored: string): NotifyLevel => (stored === 'all' || stored === 'off' ? stored : 'mentions')

const flag = async (key: string, unset: boolean) => {
  const stored = await recall(key)
  return stored === '' ? unset : stored === 'on'
}

const communityLevels = async () =>
  new Map(
    Object.entries(valuesIn(await recall('notify_communities'))).map(([communityId, level]) => [
      communityId,
      String(level),
    ]),
  )

export const loadNotifyPrefs = async () => {
  const [level, system, inApp, preview, voice, joins, communities] = await Promise.all([
    recall('notify'),
    flag('notify_system', true),
    flag('notify_in_app', true),
    flag('notify_preview', true),
    flag('notify_voice', false),
    flag('notify_joins', true),
    communityLevels(),
  ])
  runInAction(() =>
    Object.assign(Background.prefs, { level: levelOf(level), system, inApp, preview, voice, joins, communities }),
  )
}

/** Gives a community a level of its own, or lets it follow the general one again. */
export const setCommunityNotify = async (communityId: string, level: NotifyLevel | undefined) => {
  const communities = new Map(Background.prefs.communities)
  if (level) communities.set(communityId, level)
  else communities.delete(communityId)
  Background.prefs.communities = communities
  await remember('notify_communities', JSON.stringify(Object.fromEntries(communities)))
}

/** Those of the new messages that may make a sound, a banner or a notification. */
export const notifiableMessages = (messages: readonly NewMessageView[]) =>
  messages.filter(({ communityId, channelId, mentionsMe, direct }) => {
    if (isMuted(communityMuteKey(communityId)) || isMuted(channelMuteKey(communityId, channelId))) return false
    const level = Background.prefs.communities.get(communityId) ?? Background.prefs.level
    return level === 'all' || (level === 'mentions' && (mentionsMe || direct))
  })
