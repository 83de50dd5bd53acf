/** The root of everything: the theme, the texts, and the first screen that applies. */
import createCache from '@emotion/cache'
import { CacheProvider } from '@emotion/react'
import CircularProgress from '@mui/material/CircularProgress'
import CssBaseline from '@mui/material/CssBaseline'
import { ThemeProvider } from '@mui/material/styles'
import { observer } from 'mobx-react-lite'
import { lazy, Suspense, useMemo } from 'react'
import { LanguageChoice } from '../l10n/language_choice'
import { MessagesProvider } from '../l10n/use_l'
import { startData } from '../platform/start_data'
import { LayerHost } from '../toolkit/launchers'
import { useViewState } from '../toolkit/view_state'
import { LockedScreen } from './account/locked_screen'
import { Onboarding } from './account/onboarding'
import { RecoveryWordsScreen } from './account/recovery_words_screen'
import { RemovedScreen } from './account/removed_screen'
import { LanguageScreen } from './language/language_screen'
import { theme } from './theme'
import { VelwynAppState } from './velwyn_app_state'

// by far the largest screen: it arrives while the account is opened or made
const homeScreen = import('./home/home_screen')
const HomeScreen = lazy(async () => ({ default: (await homeScreen).HomeScreen }))

export const VelwynApp = observer(() => {
  const state = useViewState(() => new VelwynAppState())
  // the controls' own styles stand first, so that a view's style sheet wins over them
  const styles = useMemo(() => createCache({ key: 'v', nonce: startData().styleNonce, prepend: true }), [])
  return (
    <CacheProvider value={styles}>
      <ThemeProvider theme={theme}>
        <CssBaseline />
        <MessagesProvider value={LanguageChoice.instance.messages}>
          <PresentScreen state={state} />
          <LayerHost />
        </MessagesProvider>
      </ThemeProvider>
    </CacheProvider>
  )
})

const PresentScreen = observer(({ state }: { state: VelwynAppState }) => {
  const { account, busy, error, homeServer, lockError, words } = state
  if (state.showLanguageScreen) return <LanguageScreen onChosen={(language) => state.chooseLanguage(language)} />
  if (state.removed) return <RemovedScreen onReadded={() => state.onReadded()} />
  if (!account && lockError !== undefined) {
    return (
      <LockedScreen
        reason={lockError}
        server={homeServer}
        busy={busy}
        error={error}
        openExisting={() => state.openExisting()}
        unlock={(server, words) => state.unlock(server, words)}
      />
    )
  }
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
          onSignedOut={() => state.onSignedOut()}
        />
      </Suspense>
    )
  }
  return (
    <Onboarding
      server={homeServer}
      busy={busy}
      error={error}
      open={(server, name) => state.open(server, name)}
      restore={(server, words) => state.restore(server, words)}
    />
  )
})

const Opening = () => (
  <main style={{ display: 'grid', placeItems: 'center', height: '100%' }}>
    <CircularProgress />
  </main>
)
