/** Settings: texts that the core stores by key. */
import { asyncOperation } from '../operations'
import { nothing, text } from '../wire'

export const getSetting = asyncOperation(130, { key: text }, text)
export const setSetting = asyncOperation(283, { key: text, value: text }, nothing)
