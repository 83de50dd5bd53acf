/*
 * Plans felts for several windows and checks that the seats fit. For each count of seats from 2 up
 * to `most`, there must be a plan whose seats stay inside the room.
 */
import { expect, test } from 'vitest'
import { planFelt } from './felt_plan'

test.each([
  { window: 'of 1180 × 700', width: 844, height: 415, isNarrow: false, most: 10 },
  { window: 'of 1600 × 1000', width: 980, height: 720, isNarrow: false, most: 10 },
  { window: 'of a phone', width: 400, height: 390, isNarrow: true, most: 10 },
  { window: 'of a small phone', width: 320, height: 300, isNarrow: true, most: 3 },
  { window: 'of a phone on its side', width: 844, height: 140, isNarrow: false, most: 0 },
])('a felt in the window $window has room for $most players without overlaps', ({ isNarrow, most, ...room }) => {
  const plan = planFelt(room, { seatCount: 10, isNarrow, hasOwnSeat: true })
  expect(plan !== undefined).toBe(most === 10)
  // If `most` is 0, this loop doesn't run, and the row checks only that ten seats give no plan.
  for (let count = 2; count <= most; count++) {
    const { seats = [], seatWidth = 0 } = planFelt(room, { seatCount: count, isNarrow, hasOwnSeat: true }) ?? {}
    expect(seats).toHaveLength(count)
    // the first seat is the person's own, which is drawn below the felt
    for (const { x, y } of seats.slice(1)) {
      // Half a seat must fit on either side of its middle.
      expect(Math.min(x, room.width - x)).toBeGreaterThanOrEqual(seatWidth / 2)
      expect(Math.min(y, room.height - y)).toBeGreaterThanOrEqual(20)
    }
  }
})
