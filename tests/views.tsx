/** Draws views for tests as the application does, and removes them afterwards. */
import CssBaseline from '@mui/material/CssBaseline'
import { StyledEngineProvider, ThemeProvider } from '@mui/material/styles'
import type { ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach } from 'vitest'
import { page } from 'vitest/browser'
import { LayerHost, removeLayers } from '../src/toolkit/launchers'
import { layout } from '../src/toolkit/layout'
import { setReduceMotion } from '../src/toolkit/motion'
import { applyPalette, darkPalette } from '../src/ui/palette'
import { theme } from '../src/ui/theme'
// configures MobX, so that state can be changed by plain assignments, as in the application
import '../src/toolkit/view_state'
import '../src/ui/base.css'

/** An element by its `data-key`. */
export const key = (name: string) => page.getByTestId(name)

/** The text field inside the element with this `data-key`. */
export const field = (name: string) => key(name).getByRole('textbox')

let root: Root | undefined

beforeAll(() => {
  applyPalette(darkPalette)
  // without animations, so that tests never see a view halfway
  setReduceMotion(true)
})

beforeEach(() => {
  Object.assign(layout, { width: 1280, height: 800 })
})

afterEach(() => {
  removeLayers()
  root?.unmount()
  root = undefined
  document.body.replaceChildren()
})

export const draw = (view: ReactNode) => {
  const container = document.createElement('div')
  container.id = 'root'
  document.body.append(container)
  root = createRoot(container)
  root.render(
    <StyledEngineProvider injectFirst>
      <ThemeProvider theme={theme}>
        <CssBaseline />
        {view}
        <LayerHost />
      </ThemeProvider>
    </StyledEngineProvider>,
  )
}
