/** The frame of the views in each window: the theme, the texts, and the layers above the view, such as dialogs. */
import createCache from '@emotion/cache'
import { CacheProvider } from '@emotion/react'
import CssBaseline from '@mui/material/CssBaseline'
import { type Theme, ThemeProvider } from '@mui/material/styles'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useMemo } from 'react'
import { LanguageChoice } from '../../l10n/language_choice'
import { MessagesProvider } from '../../l10n/use_l'
import { startData } from '../../platform/start_data'
import { LayerHost, type Layers } from '../../toolkit/launchers'
import { theme } from '../theme'
import { LazyView } from './lazy_view'

/** Makes menus, dialogs and tooltips open in a second window. Otherwise they would open in the main one. */
const themeIn = ({ body: container }: Document): Theme => ({
  ...theme,
  components: {
    ...theme.components,
    MuiModal: { defaultProps: { container } },
    // a menu that opens at the pointer is kept within the window of its `anchorEl`
    MuiPopover: { defaultProps: { container, anchorEl: container } },
    MuiPopper: { defaultProps: { container } },
  },
})

interface WindowFrameProps {
  /** The document of a second window. */
  readonly page?: Document
  readonly layers?: Layers
  readonly children: ReactNode
}

export const WindowFrame = observer(({ page = document, layers, children }: WindowFrameProps) => {
  // the controls' own styles come first, so that the style sheets of views override them
  const styles = useMemo(
    () => createCache({ key: 'v', nonce: startData().styleNonce, prepend: true, container: page.head }),
    [page],
  )
  const windowTheme = useMemo(() => (page === document ? theme : themeIn(page)), [page])
  return (
    <CacheProvider value={styles}>
      <ThemeProvider theme={windowTheme}>
        <CssBaseline />
        <MessagesProvider value={LanguageChoice.instance.messages}>
          <LazyView>{children}</LazyView>
          <LayerHost above={layers} />
        </MessagesProvider>
      </ThemeProvider>
    </CacheProvider>
  )
})
