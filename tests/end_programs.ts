/** Runs with every test file that may start programs. */
import { afterAll } from 'vitest'
import { endAll } from './ends'

afterAll(endAll)
