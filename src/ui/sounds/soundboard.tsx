/** The dialog with the community's sounds. They are played to everybody in the voice channel. */
import PlayIcon from '@mui/icons-material/PlayArrowRounded'
import Button from '@mui/material/Button'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'
import { whyUnheard } from '../voice/why_unheard'
import style from './sounds.module.css'

/** Added to the waiting time between two sounds, so that it is over for certain. */
const slackMs = 50

class SoundboardState extends ViewState {
  readonly board = new Fetched(() => core.soundboard())
  @observable accessor error: string | undefined = undefined
  #cancelReload = () => {}

  override start() {
    this.#load()
  }

  async play(soundId: string) {
    this.error = undefined
    try {
      await core.soundboardPlay({ soundId })
    } catch (error) {
      this.error = errorText(error)
    }
    await this.#load()
  }

  async #load() {
    const board = await this.board.load()
    this.#cancelReload()
    if (board && board.waitMs > 0) this.#cancelReload = this.after(board.waitMs + slackMs, () => this.#load())
  }
}

const reasonText = (l: L, whyNot: string) => {
  switch (whyNot) {
    case 'no_call':
      return l.soundboardJoinVoiceFirst
    case 'unsupported':
      return l.soundboardServerNeedsUpdate
    case 'muted':
      return l.soundboardUnmuteFirst
    default:
      return l.soundboardNotInThisChannel
  }
}

const Soundboard = observer(({ home }: { readonly home: HomeScreenState }) => {
  const state = useViewState(() => new SoundboardState())
  const l = useL()
  return (
    <AppDialog title={l.soundboardTitle} width={420} error={state.error}>
      <WhenFetched fetched={state.board}>
        {({ sounds, canPlay, whyNot, waitMs }) => (
          <>
            {!canPlay && (
              <p role="status" data-key="soundboard-why-not" className={dialog.text}>
                {whyUnheard(l, home) ?? reasonText(l, whyNot)}
              </p>
            )}
            {sounds.length === 0 ? (
              <p className={dialog.text}>{l.soundboardNoSounds}</p>
            ) : (
              <div className={style.board}>
                {sounds.map(({ id, name }) => (
                  <Button
                    key={id}
                    data-key={`sound-${name}`}
                    variant="outlined"
                    startIcon={<PlayIcon />}
                    disabled={!canPlay || waitMs > 0}
                    onClick={() => state.play(id)}
                  >
                    {name}
                  </Button>
                ))}
              </div>
            )}
            {sounds.length > 0 && <p className={dialog.note}>{l.soundboardCooldown}</p>}
          </>
        )}
      </WhenFetched>
    </AppDialog>
  )
})

export const showSoundboard = (home: HomeScreenState) => showDialog(() => <Soundboard home={home} />)
