/** What the person wants to be told about, and which new messages that lets through. */
import { observable, observableRef, runInAction } from 'mobx'
import * as core from '../core_bridge/core'
import { channelMuteKey, communityMuteKey, isMuted } from './mutes'

export type NotifyLevel = 'all' | 'mentions' | 'off'

export class NotifyPrefs {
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
  const stored = await core.getSetting({ key })
  return stored === '' ? unset : stored === 'on'
}

const communityLevels = async () => {
  try {
    const stored: unknown = JSON.parse(await core.getSetting({ key: 'notify_communities' }))
    if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return new Map<string, string>()
    return new Map(Object.entries(stored).map(([communityId, level]) => [communityId, String(level)]))
  } catch {
    return new Map<string, string>()
  }
}

export const loadNotifyPrefs = async () => {
  const [level, system, inApp, preview, voice, joins, communities] = await Promise.all([
    core.getSetting({ key: 'notify' }),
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
  await core.setSetting({ key: 'notify_communities', value: JSON.stringify(Object.fromEntries(communities)) })
  await loadNotifyPrefs()
}

/** Those of the new messages that may make a sound, a banner or a notification. */
export const notifiableMessages = (messages: readonly core.NewMessageView[]) =>
  messages.filter(({ communityId, channelId, mentionsMe, direct }) => {
    if (isMuted(communityMuteKey(communityId)) || isMuted(channelMuteKey(communityId, channelId))) return false
    const level = Background.prefs.communities.get(communityId) ?? Background.prefs.level
    return level === 'all' || (level === 'mentions' && (mentionsMe || direct))
  })
