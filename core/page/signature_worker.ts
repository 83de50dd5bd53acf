/** A worker that checks signatures for the page. */
import { decode } from '../../src/core_bridge/wire'
import { checkOnThisThread } from '../model/keys'
import { type AskedTogether, Questions } from './signature_questions'

addEventListener('message', async ({ data: { number, questions } }: MessageEvent<AskedTogether>) => {
  const answers = await Promise.all(decode(Questions, questions).map(checkOnThisThread))
  postMessage({ number, answers })
})
