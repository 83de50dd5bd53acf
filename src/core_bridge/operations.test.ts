/*
 * Exercises the calling side of the operations: a call goes through `NativeCore` to a core that
 * exists only in memory, and the bytes that come back turn into a result, an event or an error.
 * The connection is state that the tests share, and `init` refuses a second one, so each test
 * connects its own core and the hook below disconnects it. Most tests feed raw reply bytes, while
 * the last one answers with a handler.
 */
import { afterEach, expect, test } from 'vitest'
import * as core from './core'
import { connectFakeCore } from './fake_core'
import { CoreError, type CoreLibrary, CorePanic, NativeCore } from './native_core'
import { contentHash, Reply } from './operations'
import { encode, text } from './wire'

afterEach(() => NativeCore.disconnect())

/** A core that gives every call the same raw reply. */
const answering = (...reply: number[]): CoreLibrary => ({
  contentHash: contentHash(),
  call: async () => Uint8Array.from(reply),
  callSync: () => Uint8Array.from(reply),
  listen: () => () => {},
})

/**
 * The kind comes first, then the text with its length in four bytes: `replyWith(Reply.data, 'v')`
 * gives 0, 1 0 0 0, 118.
 */
const replyWith = (kind: number, message: string) => [kind, ...encode(text, message)]

test('operations fail before the core is connected, which works only once and only with the same interface', () => {
  expect(() => core.appVersion()).toThrow('has not been initialised')
  const other = { ...answering(), contentHash: 1 }
  expect(() => NativeCore.init(other, 2)).toThrow(/is 2, the core's is 1/)
  // Works although an `init` was tried before: the hashes are compared before the library is kept,
  // so the refused core was never connected.
  NativeCore.init(answering(), contentHash())
  expect(() => NativeCore.init(answering(), contentHash())).toThrow('twice')
})

test('each kind of reply becomes the right result or error', async () => {
  const ask = async (reply: number[]) => {
    NativeCore.disconnect()
    NativeCore.init(answering(...reply), contentHash())
    // Turns a rejection into a value, so that results and errors can be compared in the same way.
    return core.getSetting({ key: 'k' }).catch((error: unknown) => error)
  }
  expect(await ask(replyWith(Reply.data, 'v'))).toBe('v')
  expect(await ask(replyWith(Reply.error, 'no\nCaused by:'))).toEqual(CoreError.withMessage('no\nCaused by:'))
  expect(await ask(replyWith(Reply.panic, 'broken'))).toEqual(new CorePanic('broken'))
  expect(String(await ask([7]))).toContain('Unsupported message (action=7)')
  // announces a text of nine bytes, which are missing
  expect(await ask([Reply.data, 9, 0, 0, 0])).toBeInstanceOf(RangeError)
  NativeCore.disconnect()
  NativeCore.init(answering(...replyWith(Reply.error, 'no')), contentHash())
  // `appVersion` is declared as unable to fail, so `decodeReply` throws a plain `Error` here and
  // never decodes the text 'no'.
  expect(() => core.appVersion()).toThrow('an operation that has none')
})

test('a stream ends with its first error, and passes on no later events', () => {
  let post = (_message: Uint8Array) => {}
  let stopped = 0
  NativeCore.init(
    {
      ...answering(),
      listen: (_operation, poster) => {
        // Kept so that the test can send messages itself, even after the stream was stopped.
        post = poster
        return () => stopped++
      },
    },
    contentHash(),
  )
  const heard: unknown[] = []
  core.eventStream({ onEvent: (event) => heard.push(event), onError: (error) => heard.push(error) })
  post(Uint8Array.from(replyWith(Reply.data, 'status')))
  post(Uint8Array.from(replyWith(Reply.error, 'gone')))
  // This core goes on posting after its stop function has run. The listener hears nothing, because
  // `open` is already false.
  post(Uint8Array.from(replyWith(Reply.data, 'late')))
  expect(heard).toEqual(['status', CoreError.withMessage('gone')])
  expect(stopped).toBe(1)
})

test('a fake core names the operation that a test forgot', async () => {
  const fake = connectFakeCore({ getSetting: ({ key }) => key.toUpperCase() })
  expect(await core.getSetting({ key: 'k' })).toBe('K')
  await expect(core.setSetting({ key: 'k', value: 'v' })).rejects.toThrow(
    'no answer for setSetting({"key":"k","value":"v"})',
  )
  expect(fake.unanswered).toEqual(['setSetting'])
})
