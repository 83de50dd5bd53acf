/** The AFK channel: idle members of a voice channel are moved there. */
import { asyncOperation } from '../operations'
import { bool, list, nothing, record, text, u32, type Value } from '../wire'

export const AfkSettingsView = record('AfkSettingsView', {
  afkChannel: text, // id of the away voice channel; empty: none yet
  idleMinutes: u32, // idle minutes before a member is moved there
  minuteChoices: list(u32), // values that the settings offer for `idleMinutes`
  canEdit: bool, // the user may change these settings
})
export type AfkSettingsView = Value<typeof AfkSettingsView>

export const afkSettings = asyncOperation(6, { communityId: text }, AfkSettingsView)
export const setAfk = asyncOperation(256, { communityId: text, channelId: text, idleMinutes: u32 }, nothing)
