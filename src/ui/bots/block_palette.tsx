/** The dialog that offers all kinds of blocks. */
import Chip from '@mui/material/Chip'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import style from './block_palette.module.css'
import { blockLabel } from './bot_labels'
import { blockGroups } from './flow_document'

const BlockPalette = ({ close }: { readonly close: (kind: string) => void }) => {
  const l = useL()
  const headings: Readonly<Record<string, string>> = { when: l.botPaletteWhen, if: l.botPaletteIf }
  return (
    <AppDialog title={l.botAddBlock} width={420}>
      {blockGroups.map(({ group, kinds }) => (
        <section key={group}>
          <h3 className={style.heading}>{headings[group] ?? l.botPaletteDo}</h3>
          <div className={style.kinds}>
            {kinds.map((kind) => (
              <Chip
                key={kind}
                data-key={`bot-palette-${kind}`}
                label={blockLabel(l, kind)}
                onClick={() => close(kind)}
              />
            ))}
          </div>
        </section>
      ))}
    </AppDialog>
  )
}

/** Returns the chosen kind, or undefined if the person cancels. */
export const showBlockPalette = () => showDialog<string>((close) => <BlockPalette close={close} />)
