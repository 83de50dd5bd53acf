/**
 * The C library of many Linux systems now and then doesn't wake a thread for work that has come. A program that waits for one
 * file, or one signature, then waits for ever. The next work wakes it: so there is some every second.
 */
import { stat } from 'node:fs'

setInterval(() => stat('.', () => {}), 1000).unref()
