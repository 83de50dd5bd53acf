/** Serves the search for GIFs, and the GIFs in messages. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { gifOf } from '../../page/gifs'
import { messageOfGif } from '../../page/records/attached'
import type { Session } from '../../page/session'
import { offersGifs, searchGifs } from '../../protocol/file_operations'

/**
 * The first two operations go straight to the home node, while the bytes of a GIF are looked up in
 * up to three places.
 */
export const serveGifs = (table: OperationTable<Session>) => {
  table.serve(core.gifsOffered, (_args, { home }) => home.ask(offersGifs, {}))
  table.serve(core.gifSearch, (search, { home }) => home.ask(searchGifs, search))

  table.serve(core.gifBytes, ({ address }, session) => {
    // a GIF in a message has an address that leads to the message
    const message = messageOfGif(address)
    if (!message) return gifOf(session, address)
    const { node, channel } = session.channel(message.communityId, message.channelId)
    // A message that hasn't been sent yet is found by its `localId`, which its GIF's address
    // carries as the message id. Its GIF comes from the files that wait here, so this has to come
    // before the look into the channel.
    const queued = session.outbox.queued.find(({ localId }) => localId === message.messageId)?.content.gif
    if (queued) return session.files.waiting(queued)
    const gif = channel.get(message.messageId)?.content.gif
    // Reached when the channel doesn't have the message, or has it without a GIF.
    if (!gif) throw new CoreError('GIF unreachable')
    return session.files.open(node, message, gif, 'gif')
  })
}
