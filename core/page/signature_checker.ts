/**
 * Checks signatures in workers. Chromium checks them on the thread that asks, although the function is asynchronous. After a
 * long absence there may be a hundred thousand, and the window would freeze for seconds.
 */
import { encode } from '../../src/core_bridge/wire'
import type { SignatureQuestion } from '../model/keys'
import { Questions } from './signature_questions'

/** So few that both workers have something to do when a hundred signatures come at once. */
const mostTogether = 75

interface Asked extends SignatureQuestion {
  readonly answer: (isSigned: boolean) => void
}

class Checker {
  readonly #worker = new Worker(new URL('./signature_worker.ts', import.meta.url), { type: 'module' })
  readonly #asked = new Map<number, readonly Asked[]>()
  #next = 0

  constructor() {
    this.#worker.onmessage = ({ data }: MessageEvent<{ number: number; answers: readonly boolean[] }>) => {
      const asked = this.#asked.get(data.number) ?? []
      this.#asked.delete(data.number)
      for (const [i, { answer }] of asked.entries()) answer(data.answers[i] ?? false)
    }
  }

  get openRequests() {
    return this.#asked.size
  }

  ask(asked: readonly Asked[]) {
    const number = this.#next++
    this.#asked.set(number, asked)
    // in one piece, because passing on thousands of small ones would take longer than checking them
    const questions = encode(Questions, asked)
    this.#worker.postMessage({ number, questions }, [questions.buffer])
  }
}

/** Signatures that are to be checked at the same moment are sent to the workers together. */
export const signatureChecker = () => {
  const [first, second] = [new Checker(), new Checker()]
  let waiting: Asked[] = []
  const send = () => {
    const all = waiting
    waiting = []
    for (let i = 0; i < all.length; i += mostTogether) {
      const lessBusy = second.openRequests < first.openRequests ? second : first
      lessBusy.ask(all.slice(i, i + mostTogether))
    }
  }
  return (question: SignatureQuestion) =>
    new Promise<boolean>((answer) => {
      if (waiting.push({ ...question, answer }) === 1) queueMicrotask(send)
    })
}
