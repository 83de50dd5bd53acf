/** Draws a chat for tests, as the home screen does. */
import type { LineView } from '../src/core_bridge/core'
import type { Answers } from '../src/core_bridge/fake_core'
import { makeChat } from './chat_world'
import { draw } from './views'

export { ada, bob, engine, line, lines } from './chat_world'

export const startChat = (messages: readonly LineView[], answers: Answers = {}) => {
  const chat = makeChat(messages, answers)
  draw(chat.view)
  return chat
}
