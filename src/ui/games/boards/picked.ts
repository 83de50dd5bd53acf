/** What somebody has picked up on a board. It is put back when the game goes on without it. */
import { useState } from 'react'

export const usePicked = <T>(seq: number, nothing: T) => {
  const [picked, setPicked] = useState({ seq, what: nothing })
  const pick = (what: T) => setPicked({ seq, what })
  return [picked.seq === seq ? picked.what : nothing, pick] as const
}
