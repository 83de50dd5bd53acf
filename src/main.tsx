/** Starts the application: connects to the host program, opens the core, and shows the first screen. */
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

/** The query that a window's address gets in `leave`. */
const elsewhere = '?elsewhere'

let root: Root | undefined
let runningCore: ReturnType<typeof openCore> | undefined

/**
 * Called when another window has taken over, or when the program has ended. Closes this window. If the browser doesn't allow
 * that, shows the reason instead, and ends this window's core.
 */
const leave = async () => {
  window.close()
  if (window.closed) return
  // a reload then shows the `ElsewhereScreen` again, and doesn't take over from the other window
  history.replaceState(null, '', elsewhere)
  const hostRuns = await fetch('./').then(
    () => true,
    () => false,
  )
  flushSync(() => root?.render(hostRuns ? <ElsewhereScreen /> : <EndedScreen />))
  runningCore?.end()
}

const start = async () => {
  showCalls(environmentValue('VELWYN_LOG'))
  await Promise.all([connectHost(leave), LanguageChoice.instance.load()])
  logFrames()
  const { version, accountStored, dataDirectory, builtInHomeServer: homeNode } = startData()
  runningCore = openCore({ host: callHost, version, accountStored, homeNode })
  // fails if the core has other operations than this application, as their hashes show
  NativeCore.init(runningCore, contentHash())
  // both are synchronous
  core.newSession()
  core.gameSetup({ dataDirectory })
  return <VelwynApp />
}

const showElsewhere = async () => {
  await LanguageChoice.instance.load()
  return <ElsewhereScreen />
}

/**
 * A function, because this file must not `await` at its top level: chunks that are loaded meanwhile import this file, and would
 * wait for it forever.
 */
const show = async () => {
  const view = await (location.search === elsewhere ? showElsewhere() : start())
  const container = document.getElementById('root')
  if (!container) return
  root = createRoot(container)
  root.render(view)
}

appearance.load()
applyPalette(paletteFor(appearance.theme))
show()
