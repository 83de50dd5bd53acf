import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { showReportDialog } from './report_dialog'

test('a report says who, where and why', async () => {
  const fake = connectFakeCore({ report: undefined })
  draw(<main />)
  const reported = showReportDialog({ userId: 'ada', name: 'Ada', communityId: 'books' })
  await page.getByLabelText('Scam or fraud').click()
  await key('report-send').click()
  expect(await reported).toBe(true)
  const report = { userId: 'ada', communityId: 'books', reason: 'Scam or fraud', text: '' }
  expect(fake.asked('report')).toEqual([report])
})
