/** Start-up in its order. */
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { openCore } from '../core/page/main'
import * as core from './core_bridge/core'
import { NativeCore } from './core_bridge/native_core'
import { contentHash } from './core_bridge/operations'
import { showCalls } from './core_bridge/trace'
import { LanguageChoice } from './l10n/language_choice'
import { logFrames } from './platform/frame_log'
import { callHost, connectHost } from './platform/host'
import { environmentValue, startData } from './platform/start_data'
import { ElsewhereScreen, EndedScreen } from './ui/elsewhere_screen'
import { applyPalette, paletteFor } from './ui/palette'
import { appearance } from './ui/settings/appearance_prefs'
import { VelwynApp } from './ui/velwyn_app'
import './ui/base.css'

const elsewhere = '?elsewhere'

let root: Root | undefined
let library: ReturnType<typeof openCore> | undefined

/** Another window took over, or the program ended: this one goes, or at least all that it was doing. */
const leave = async () => {
  window.close()
  if (window.closed) return
  // loaded again it stays away; now nobody may be left who could serve it
  history.replaceState(null, '', elsewhere)
  const isServed = await fetch('./').then(
    () => true,
    () => false,
  )
  flushSync(() => root?.render(isServed ? <ElsewhereScreen /> : <EndedScreen />))
  library?.end()
}

const start = async () => {
  showCalls(environmentValue('VELWYN_LOG'))
  await Promise.all([connectHost(leave), LanguageChoice.instance.load()])
  logFrames()
  const { version, accountStored, dataDirectory, builtInHomeServer: homeNode } = startData()
  library = openCore({ host: callHost, version, accountStored, homeNode })
  NativeCore.init(library, contentHash())
  core.newSession()
  core.gameSetup({ dataDirectory })
  return <VelwynApp />
}

const stayAway = async () => {
  await LanguageChoice.instance.load()
  return <ElsewhereScreen />
}

/** Texts and screens that are loaded meanwhile stand on this very file: it must not wait for them at its top. */
const show = async () => {
  const view = await (location.search === elsewhere ? stayAway() : start())
  const place = document.getElementById('root')
  if (!place) return
  root = createRoot(place)
  root.render(view)
}

appearance.load()
applyPalette(paletteFor(appearance.theme))
show()
