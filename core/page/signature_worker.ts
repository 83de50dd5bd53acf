/** Checks signatures on a thread of its own. */
import { checkHere, type SignatureQuestion } from '../model/keys'

interface Batch {
  readonly number: number
  readonly questions: readonly SignatureQuestion[]
}

addEventListener('message', async ({ data }: MessageEvent<Batch>) => {
  const answers = await Promise.all(data.questions.map(checkHere))
  postMessage({ number: data.number, answers })
})
