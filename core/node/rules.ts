/** Refusals. They use the catalogue's English texts, so that people read them in their own language. */
import { CoreError, type Refusal } from '../../src/core_bridge/native_core'
import { inLine } from '../model/names'

export const refuse = (message: Refusal): never => {
  throw new CoreError(message)
}

const noPermission = "You don't have the permission for that."
export const noChannel = 'That channel no longer exists.'
export const inTimeout = "You're in a timeout in this community and can't write or react until it ends."

export const demand = (allowed: boolean, otherwise: Refusal = noPermission) => {
  if (!allowed) refuse(otherwise)
}

/** Makes a name safe to show within other texts, and refuses one that is empty or too long. */
export const checkedName = (name: string, most: number, refusal: Refusal) => {
  const trimmed = inLine(name).trim()
  demand(trimmed !== '' && trimmed.length <= most, refusal)
  return trimmed
}
