/**
 * Games: tables in a channel, documents of the game builder, and saved games. All results that are texts contain JSON, which
 * `src/games/model` reads.
 */
import { asyncOperation, streamOperation, syncOperation } from '../operations'
import { bool, bytes, list, nothing, optional, record, text, u32, type Value } from '../wire'

export const GameAssetBytes = record('GameAssetBytes', {
  name: text, // the asset's id in the builder document
  bytes: bytes, // the picture's content
})
export type GameAssetBytes = Value<typeof GameAssetBytes>

export const GameDocFile = record('GameDocFile', {
  doc: text, // the builder document (JSON), without the assets' contents
  assets: list(GameAssetBytes), // contents of its assets
})
export type GameDocFile = Value<typeof GameDocFile>

export const gameAsset = asyncOperation(107, { assetId: text }, optional(bytes), { canFail: false })
export const gameCatalog = syncOperation(108, {}, text)
/** Tells which room or table has changed. */
export const gameHints = streamOperation(109)
export const gamePack = asyncOperation(110, { doc: text, assets: list(GameAssetBytes) }, bytes)
export const gameRoomOpen = asyncOperation(112, { communityId: text, channelId: text }, nothing)
export const gameImport = asyncOperation(113, { fileName: text, bytes: bytes }, text)
export const gameSeat = asyncOperation(
  114,
  { communityId: text, channelId: text, tableId: u32, watching: bool },
  nothing,
)
export const gameLeave = asyncOperation(117, { communityId: text, channelId: text, tableId: u32 }, nothing)
export const gameLibrary = syncOperation(118, {}, text)
export const gameResume = asyncOperation(119, { communityId: text, channelId: text, saveBytes: bytes }, u32)
export const gameDoc = asyncOperation(120, { docId: text }, GameDocFile)
export const gameRoom = syncOperation(121, { communityId: text, channelId: text }, text)
export const gameDocSave = asyncOperation(122, { doc: text, assets: list(GameAssetBytes) }, text)
export const gameDocRemove = asyncOperation(440, { docId: text }, nothing)
export const gameSave = asyncOperation(123, { communityId: text, channelId: text, tableId: u32 }, bytes)
export const gameAct = syncOperation(124, { communityId: text, channelId: text, tableId: u32, intent: text }, nothing, {
  canFail: true,
})
export const gameSetup = syncOperation(125, { dataDirectory: text }, nothing)
export const gameStart = asyncOperation(126, { communityId: text, channelId: text, gameId: text, options: text }, u32)
export const gameTable = syncOperation(127, { communityId: text, channelId: text, tableId: u32 }, optional(text))
export const gameRoomClose = asyncOperation(128, { communityId: text, channelId: text }, nothing)
/** Whether there can be games in the community. */
export const gameCheck = asyncOperation(129, { communityId: text }, bool)
