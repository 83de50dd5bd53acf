/** Called when the application starts, and when its language changes. */
import { syncOperation } from '../operations'
import { nothing, text } from '../wire'

export const appVersion = syncOperation(8, {}, text)
export const newSession = syncOperation(185, {}, nothing)
export const setLocalizedTexts = syncOperation(
  275,
  { liveText: text, oneViewerText: text, manyViewersText: text },
  nothing,
)
export const setTranslations = syncOperation(291, { firstText: text, secondText: text }, nothing)
