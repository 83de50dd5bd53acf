/** Who receives which stream from whom, as the node has said last. */
import type { CallState, Flow } from './messages'

const nobody: readonly number[] = []

export type Watched = Pick<Flow, 'from' | 'stream'>

export const flowId = ({ from, stream }: Watched) => `${from}.${stream}`

export class Routes {
  readonly #calls = new Map<string, CallState>()
  readonly #seats = new Set<number>()
  readonly #flows = new Map<string, Flow>()

  /** Replaces the state of a call. Returns the seats that have left it, and the streams that nobody receives any more. */
  update(call: CallState): { readonly leftSeats: readonly number[]; readonly unwatched: readonly Flow[] } {
    const before = this.#calls.get(call.room) ?? { seats: [], flows: [] }
    for (const seat of before.seats) this.#seats.delete(seat)
    for (const flow of before.flows) this.#flows.delete(flowId(flow))
    for (const seat of call.seats) this.#seats.add(seat)
    for (const flow of call.flows) this.#flows.set(flowId(flow), flow)
    if (call.seats.length > 0) this.#calls.set(call.room, call)
    else this.#calls.delete(call.room)
    return {
      leftSeats: before.seats.filter((seat) => !this.#seats.has(seat)),
      unwatched: before.flows.filter((flow) => flow.to.length > 0 && this.receiversOf(flow).length === 0),
    }
  }

  has(seat: number) {
    return this.#seats.has(seat)
  }

  /** The seats that receive a stream. */
  receiversOf(sent: Watched) {
    return this.#flows.get(flowId(sent))?.to ?? nobody
  }

  /** All streams that a seat receives. */
  receivedBy(seat: number) {
    return [...this.#flows.values()].filter(({ to }) => to.includes(seat))
  }
}
