/** Polls in messages. */
import { asyncOperation } from '../operations'
import { bool, bytes, list, nothing, record, text, u32, type Value } from '../wire'

export const PollOptionView = record('PollOptionView', {
  text: text,
  voteCount: u32,
  chosen: bool, // the user chose it
})
export type PollOptionView = Value<typeof PollOptionView>

export const PollView = record('PollView', {
  question: text,
  multiple: bool, // more than one option may be chosen
  options: list(PollOptionView), // the options; votes name them by index
  voteCount: u32, // number of votes shown under the poll
})
export type PollView = Value<typeof PollView>

export const sendPoll = asyncOperation(
  250,
  { communityId: text, channelId: text, question: text, options: list(text), multiple: bool },
  nothing,
)
export const vote = asyncOperation(
  406,
  { communityId: text, channelId: text, messageId: text, chosenIndexes: bytes }, // an index is one byte
  nothing,
)
