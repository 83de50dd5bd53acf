/** The person's notification settings, and which new messages they let through. */
import { observable, observableRef, runInAction } from 'mobx'
import type { NewMessageView } from '../core_bridge/core'
import { recall, valuesIn } from '../core_bridge/memory'
import { saveChoice } from '../toolkit/save_choice'
import { isChannelMuted } from './mutes'

export const notifyLevels = ['all', 'mentions', 'off'] as const
type NotifyLevel = (typeof notifyLevels)[number]

class NotifyPrefs {
  @observable accessor level: NotifyLevel = 'mentions'
  /** Notifications of the operating system, while the window isn't in front. */
  @observable accessor system = true
  /** Banners in the application, while the window is in front. */
  @observable accessor inApp = true
  /** Notifications contain the text of the message. */
  @observable accessor preview = true
  /** Notifies when somebody joins a voice channel. */
  @observable accessor voice = false
  /** Notifies of new members in communities that the person owns. */
  @observable accessor joins = true
  /** Levels of single communities, by id; the others follow `level`. */
  @observableRef accessor communities: ReadonlyMap<string, string> = new Map()
}

export const notifyPrefs = new NotifyPrefs()

const levelOf = (stored: string): NotifyLevel => (stored === 'all' || stored === 'off' ? stored : 'mentions')

/** The settings that store the switches. All but `voice` are on by default. */
const switches = {
  system: 'notify_system',
  inApp: 'notify_in_app',
  preview: 'notify_preview',
  voice: 'notify_voice',
  joins: 'notify_joins',
} as const
export type NotifySwitch = keyof typeof switches

const isOn = async (name: NotifySwitch) => {
  const stored = await recall(switches[name])
  return stored === '' ? name !== 'voice' : stored === 'on'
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
    isOn('system'),
    isOn('inApp'),
    isOn('preview'),
    isOn('voice'),
    isOn('joins'),
    communityLevels(),
  ])
  runInAction(() =>
    Object.assign(notifyPrefs, { level: levelOf(level), system, inApp, preview, voice, joins, communities }),
  )
}

export const switchNotify = (name: NotifySwitch, on: boolean) => {
  notifyPrefs[name] = on
  return saveChoice(switches[name], on ? 'on' : 'off')
}

export const setNotifyLevel = (level: NotifyLevel) => {
  notifyPrefs.level = level
  return saveChoice('notify', level)
}

/** Sets a level for one community. Without a level the community follows the general one again. */
export const setCommunityNotify = async (communityId: string, level: NotifyLevel | undefined) => {
  const communities = new Map(notifyPrefs.communities)
  if (level) communities.set(communityId, level)
  else communities.delete(communityId)
  notifyPrefs.communities = communities
  await saveChoice('notify_communities', JSON.stringify(Object.fromEntries(communities)))
}

/** Those of the new messages that may make a sound, a banner or a notification. */
export const notifiableMessages = (messages: readonly NewMessageView[]) =>
  messages.filter(({ communityId, channelId, mentionsMe, direct }) => {
    if (isChannelMuted(communityId, channelId)) return false
    const level = notifyPrefs.communities.get(communityId) ?? notifyPrefs.level
    return level === 'all' || (level === 'mentions' && (mentionsMe || direct))
  })
