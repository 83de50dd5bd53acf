/** The dialog that searches the GIF service for a GIF or a sticker. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { observer } from 'mobx-react-lite'
import type { GifItemView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { Fetched } from '../../toolkit/fetched'
import { showDialog, useIsPage } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { GifPicture } from '../messages/gif_picture'
import { IconAction } from '../parts/icon_action'
import { SearchField } from '../parts/search_field'
import { WhenFetched } from '../parts/when_fetched'
import style from './gif_picker.module.css'
import { GifPickerState } from './gif_picker_state'

interface ResultsProps {
  /**
   * The whole `Fetched` is passed instead of a list, so that `WhenFetched` can also deal with a
   * search that is unanswered, failed or empty.
   */
  readonly results: Fetched<readonly GifItemView[]>
  /**
   * Gets the whole item, because the tile shows only `preview`, while the caller also needs the
   * `address` of the GIF itself.
   */
  readonly onPick: (gif: GifItemView) => void
}

/**
 * Has to be an observer itself, as it reads `results.waiting` to mark the tiles as busy. The tiles
 * are keyed by `preview`, so that address has to be unique within one page of results.
 */
const Results = observer(({ results, onPick }: ResultsProps) => (
  <WhenFetched fetched={results} empty={useL().gifPickerEmpty}>
    {(gifs) => (
      <div className={style.results} aria-busy={results.waiting}>
        {gifs.map((gif) => (
          <button
            key={gif.preview}
            type="button"
            data-key="gif"
            className={style.tile}
            aria-label={gif.title}
            data-tip={gif.title}
            onClick={() => onPick(gif)}
          >
            <GifPicture address={gif.preview} width={gif.width} height={gif.height} maxSide={150} />
          </button>
        ))}
      </div>
    )}
  </WhenFetched>
))

/**
 * A tile calls `close` with its GIF, which becomes the answer of `showGifPicker`. The close button
 * calls it through an arrow function without arguments: passed directly, it could receive the
 * click event in place of a GIF.
 */
const GifPicker = observer(({ close }: { readonly close: (gif?: GifItemView) => void }) => {
  // The state belongs to this one dialog, so each opening begins with GIFs and an empty query. Its
  // `start` runs the first search, which fills the dialog before anything is typed.
  const state = useViewState(() => new GifPickerState())
  const l = useL()
  const { findsStickers, query } = state
  const fillsWindow = useIsPage()
  // Typing goes through `state.type`, which waits for a pause of 400 ms. Enter and the two tabs
  // search immediately, and `search` cancels a pending pause, so the same query isn't searched
  // again when it ends.
  return (
    <div className={fillsWindow ? `${style.picker} ${style.page}` : style.picker}>
      <div className={style.header}>
        <ToggleButtonGroup
          exclusive
          size="small"
          value={findsStickers}
          aria-label={l.mediaGifsAndStickers}
          // null if the selected button is clicked again
          onChange={(_event, chosen: boolean | null) => chosen !== null && state.switchTo(chosen)}
        >
          <ToggleButton value={false}>{l.gifPickerTab}</ToggleButton>
          <ToggleButton value={true}>{l.stickerPickerTab}</ToggleButton>
        </ToggleButtonGroup>
        <IconAction size="medium" data-key="gif-close" label={l.actionClose} onClick={() => close()}>
          <CloseIcon />
        </IconAction>
      </div>
      <SearchField
        data-key="gif-query"
        size="small"
        hint={findsStickers ? l.stickerPickerSearch : l.gifPickerSearch}
        value={query}
        onChange={({ target }) => state.type(target.value)}
        onKeyDown={({ key }) => key === 'Enter' && state.search()}
        autoFocus
      />
      <Results results={state.results} onPick={close} />
      <p className={style.credit}>{l.gifPickerCredit}</p>
    </div>
  )
})

/** Returns undefined if the person chose none. */
export const showGifPicker = () =>
  showDialog<GifItemView>((close) => <GifPicker close={close} />, { label: tr.mediaGifsAndStickers })
