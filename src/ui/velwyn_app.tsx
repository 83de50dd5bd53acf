/** The root component: the frame of the main window, and in it the screen that fits the account's state. */
import CircularProgress from '@mui/material/CircularProgress'
import { observer } from 'mobx-react-lite'
import { lazy, Suspense, useEffect } from 'react'
import { useViewState } from '../toolkit/view_state'
import { LockedScreen } from './account/locked_screen'
import { Onboarding } from './account/onboarding'
import { RecoveryWordsScreen } from './account/recovery_words_screen'
import { RemovedScreen } from './account/removed_screen'
import { LanguageScreen } from './language/language_screen'
import { WindowFrame } from './parts/window_frame'
import { VelwynAppState } from './velwyn_app_state'

/**
 * Shows one screen at a time inside the window's frame. `CurrentScreen` observes `VelwynAppState`
 * and picks the screen from it; the screens' callbacks change that state, which leads to the next
 * screen. The home screen's code is a separate chunk, requested when the browser is idle or when
 * the screen is first rendered.
 */
const loadHomeScreen = () => import('./home/home_screen')
/**
 * `lazy` expects a module with a default export, so the named one is wrapped. The module system
 * keeps a loaded module, so the early import and this one share the result.
 */
const HomeScreen = lazy(async () => ({ default: (await loadHomeScreen()).HomeScreen }))

export const VelwynApp = () => {
  // by far the largest screen, so it is loaded while the account is opened or created, but after the first screen is shown
  useEffect(() => {
    const waiting = requestIdleCallback(loadHomeScreen)
    return () => cancelIdleCallback(waiting)
  }, [])
  const state = useViewState(() => new VelwynAppState())
  return (
    <WindowFrame>
      <CurrentScreen state={state} />
    </WindowFrame>
  )
}

/**
 * The order of the checks matters. `onRemoved` leaves `account` set, so `removed` has to be tested
 * before the account's own screens.
 */
const CurrentScreen = observer(({ state }: { state: VelwynAppState }) => {
  const { account, busy, error, homeServer, lockError, words } = state
  if (state.showLanguageScreen) return <LanguageScreen onContinue={(language) => state.chooseLanguage(language)} />
  if (state.removed) return <RemovedScreen onReadded={() => state.onReadded()} onErased={() => state.onErased()} />
  // An empty `lockError` is a reason too: it stands for missing keys. A check for truthiness would
  // skip the locked screen in that case.
  if (!account && lockError !== undefined) {
    return (
      <LockedScreen
        reason={lockError}
        server={homeServer}
        busy={busy}
        error={error}
        tryAgain={() => state.openExisting()}
        unlock={(server, words) => state.unlock(server, words)}
      />
    )
  }
  // `startAccount` sets `accountStored` before it fetches the recovery words. If that fetch fails
  // during creation, `error` leads back to the first screen instead of an endless spinner, and
  // `create` can then open the stored account.
  if (!account && state.accountStored && error === undefined) return <Opening />
  if (account && words) {
    return <RecoveryWordsScreen words={words} busy={busy} error={error} onDone={() => state.wordsWrittenDown()} />
  }
  if (account) {
    return (
      <Suspense fallback={<Opening />}>
        <HomeScreen
          account={account}
          notice={state.notice}
          onRemoved={() => state.onRemoved()}
          onAccountDeleted={() => state.onAccountDeleted()}
        />
      </Suspense>
    )
  }
  return (
    <Onboarding
      server={homeServer}
      busy={busy}
      error={error}
      accountDeleted={state.accountDeleted}
      create={(server, name, invite) => state.create(server, name, invite)}
      restore={(server, words) => state.restore(server, words)}
      link={(server, code) => state.link(server, code)}
      cancelLink={() => state.cancelLink()}
    />
  )
})

const Opening = () => (
  <main style={{ display: 'grid', placeItems: 'center', height: '100%' }}>
    <CircularProgress />
  </main>
)
