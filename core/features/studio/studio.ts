/** The studio: one picture that is seen there before anybody else sees it, and saved arrangements of it. */
import type { FramingView, PlaceView, StudioStatusView, StudioView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { decode } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { fillTexture } from '../../../src/platform/textures'
import { newId } from '../../model/ids'
import { whole } from '../../page/media/framing'
import type { Session } from '../../page/session'
import { put } from '../../page/store'
import { ownStreamOf } from '../streams/live'
import type { Arranger } from '../streams/shown_picture'
import { type Arrangement, longestSetupName, mostSetups, type Setup, StudioKept } from './model'
import { framed, placed } from './placing'
import { Stage } from './stage'

const keptKey = 'studio'
const nothingKept = decode(StudioKept, new Uint8Array(1))
