/** The row of a forum's tag, and the limits for tags and titles. */
import { text } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'

export const forumTag = kind(45, 'channel', growing({ name: field(1, text) }))

export const longestTag = 20
export const longestTitle = 100
