import { expect, test } from 'vitest'
import { StartProblem } from '../../host/system/start_problem'
import { settingsFrom } from './settings'

test.each([
  { VELWYN_URL: 'chat.example.org' },
  { VELWYN_URL: 'chat.example.org:8443' },
  { VELWYN_URL: 'https://' },
  { VELWYN_VOICE_PORT: 'yes' },
  { VELWYN_VOICE_PORT: '70000' },
])('a node doesn’t start with %o, and says why', (environment) => {
  expect(() => settingsFrom(environment)).toThrow(StartProblem)
})
