/** The builder, in which people make table games of their own. */

import ScreenIcon from '@mui/icons-material/DesktopWindowsOutlined'
import CastleIcon from '@mui/icons-material/Fort'
import PlayIcon from '@mui/icons-material/PlayArrowRounded'
import ExportIcon from '@mui/icons-material/UploadRounded'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { useL } from '../../../l10n/use_l'
import { layout } from '../../../toolkit/layout'
import { useViewState } from '../../../toolkit/view_state'
import { BusyButton } from '../../parts/busy_button'
import { TableButton } from '../table_button'
import { BuilderPalette } from './builder_palette'
import { BuilderProperties } from './builder_properties'
import style from './builder_screen.module.css'
import { type BuilderProps, BuilderState } from './builder_state'
import { BuilderTable } from './builder_table'

interface BuilderScreenProps extends BuilderProps {
  /** Shown first in the header, for example the button that opens the channel list. */
  readonly leading?: ReactNode
}

/** The smallest window in which the builder can be used. */
const smallestWindow = { width: 600, height: 420 }

export const BuilderScreen = observer(({ leading, ...props }: BuilderScreenProps) => {
  const state = useViewState(() => new BuilderState(props))
  const l = useL()
  const { doc } = state
  const canTry = props.room !== undefined
  if (layout.width < smallestWindow.width || layout.height < smallestWindow.height)
    return <TooSmall leading={leading} onClose={() => state.close()} />
  if (!doc) return <main className={style.screen} />
  return (
    <main className={style.screen}>
      <header className={style.header} data-key="builder-header">
        {leading}
        <CastleIcon className={style.castle} />
        <h2 className={style.name}>{doc.name}</h2>
        <span className={style.players}>{l.builderPlayerRange({ min: doc.minPlayers, max: doc.maxPlayers })}</span>
        <TableButton
          name="builder-try"
          label={l.builderTryAlone}
          icon={<PlayIcon />}
          onPress={canTry && (() => state.tryAlone())}
        />
        <TableButton
          name="builder-export"
          label={l.builderExportGame}
          icon={<ExportIcon />}
          onPress={() => state.export()}
        />
        <BusyButton variant="contained" data-key="builder-save" busy={state.saving} onClick={() => state.save()}>
          {l.builderSaveGame}
        </BusyButton>
      </header>
      <div className={style.columns}>
        <BuilderPalette state={state} doc={doc} />
        <BuilderTable state={state} doc={doc} />
        <BuilderProperties state={state} doc={doc} />
      </div>
    </main>
  )
})

const TooSmall = ({ leading, onClose }: Pick<BuilderScreenProps, 'leading' | 'onClose'>) => {
  const l = useL()
  return (
    <main className={style.screen}>
      <header className={style.header}>{leading}</header>
      <div className={style.tooSmall}>
        <ScreenIcon fontSize="large" />
        <p data-key="builder-too-small">{l.builderNeedsBiggerScreen}</p>
        <Button onClick={onClose}>{l.builderClose}</Button>
      </div>
    </main>
  )
}
