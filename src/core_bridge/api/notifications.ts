/** Notifications by the system and by push services. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, nothing, text } from '../wire'

export const nativeNotifications = syncOperation(183, {}, bool)
export const newNotification = asyncOperation(186, { title: text, body: text }, nothing)
export const pushRegister = asyncOperation(
  215,
  { pushToken: text, wantsNotifications: bool, wantsVoiceNotices: bool },
  text,
)
export const pushUnregister = asyncOperation(216, {}, nothing)
