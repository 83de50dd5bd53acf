import { expect, test } from 'vitest'
import { Moments } from './moments'

test('an invisible person’s page, which asks nobody, acts on no signal twice, in whatever order a node repeats them', () => {
  const moments = new Moments()
  const heard: string[] = []
  const hear = (page: string, at: number) =>
    moments.hear('phone', { scope: 'choir', moment: { page, at }, act: () => heard.push(`${page} ${at}`) }, false)
  for (let i = 0; i < 2; i++) {
    hear('yesterday', 5)
    hear('today', 3)
  }
  expect(heard).toEqual(['yesterday 5', 'today 3'])
})
