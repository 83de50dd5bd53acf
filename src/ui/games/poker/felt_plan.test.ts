import { expect, test } from 'vitest'
import { hasRoomForAll, planFelt } from './felt_plan'

const rooms = [
  { width: 944, height: 600, isNarrow: false },
  { width: 740, height: 700, isNarrow: false },
  { width: 1200, height: 420, isNarrow: false },
  { width: 1600, height: 900, isNarrow: false },
  { width: 390, height: 470, isNarrow: true },
  { width: 690, height: 520, isNarrow: true },
  { width: 360, height: 264, isNarrow: true },
]

test.each(rooms)('name plates lie apart and within $width × $height', ({ isNarrow, ...room }) => {
  for (let count = 2; count <= 10; count++) {
    if (!hasRoomForAll(room, count, isNarrow)) continue
    const { seats, seatWidth, small } = planFelt(room, count, isNarrow)
    expect(seats).toHaveLength(count)
    const plate = { width: seatWidth, height: small ? 40 : 62 }
    // the person's own seat is larger than the others
    const [own, ...others] = seats.map((seat, at) => (at === 0 ? { x: room.width / 2, y: room.height - 56 } : seat))
    for (const [at, { x, y }] of others.entries()) {
      expect(x - plate.width / 2).toBeGreaterThanOrEqual(0)
      expect(x + plate.width / 2).toBeLessThanOrEqual(room.width)
      expect(y - plate.height / 2).toBeGreaterThanOrEqual(0)
      for (const other of [...others.slice(at + 1), own]) {
        if (!other) continue
        const apart = Math.max(Math.abs(x - other.x) / plate.width, Math.abs(y - other.y) / plate.height)
        expect(apart, `${count} seats`).toBeGreaterThanOrEqual(1)
      }
    }
  }
})
