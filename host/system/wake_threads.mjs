/**
 * Works around a fault in the C library of many Linux systems: now and then it doesn't wake a thread for new work. A program
 * that waits for one file, or one signature, would then wait for ever. The next piece of work wakes the thread, so there is one
 * every second.
 */
import { stat } from 'node:fs'

setInterval(() => stat('.', () => {}), 1000).unref()
