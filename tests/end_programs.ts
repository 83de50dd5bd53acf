import { afterAll } from 'vitest'
import { endAll } from './ends'

afterAll(endAll)
