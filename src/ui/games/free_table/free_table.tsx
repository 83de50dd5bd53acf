/** The screen of a table without rules: the felt with its objects, and the person's hand below it. */
import SaveIcon from '@mui/icons-material/SaveOutlined'
import WatchersIcon from '@mui/icons-material/VisibilityOutlined'
import { useState } from 'react'
import { myHand } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { saveTableFile } from '../save_file'
import { SceneState } from '../scene_state'
import type { TableProps } from '../table_actions'
import { TableArea } from '../table_area'
import { TableButton } from '../table_button'
import { HeaderChip, TableHeader } from '../table_header'
import { TakeSeat } from '../take_seat'
import style from './free_table.module.css'
import { HandStrip } from './hand_strip'
import { SeatedPeople } from './seated_people'
import { TableCanvas } from './table_canvas'

/**
 * Shares one scene between the canvas and the hand strip: the felt stores its elements and area in
 * it, and the strip uses it to turn the point where a card is dropped into a place on the table.
 * The rest is worked out from the view on each render.
 */
export const FreeTable = (props: TableProps) => {
  const { view } = props
  const l = useL()
  // Passed as a function, so later renders don't build another scene. A new one per render would
  // lose what the felt has stored in it.
  const [scene] = useState(() => new SceneState())
  const hand = myHand(view)
  // An empty deck counts too. With only dice on the table and an empty hand, the strip is left
  // out.
  const hasCards = [...view.objects.values()].some(({ kind: { t } }) => t === 'deck' || t === 'card')
  const watchers = view.watchers.length > 0 && (
    <HeaderChip label={l.liveWatchers(view.watchers.length)} icon={<WatchersIcon sx={{ fontSize: 13 }} />} />
  )
  return (
    <TableArea>
      <TableHeader {...props} chips={watchers}>
        <TakeSeat {...props} />
        {view.host === view.you && (
          <TableButton
            name="table-save"
            label={l.tableSave}
            icon={<SaveIcon fontSize="small" />}
            onPress={() => saveTableFile(props)}
          />
        )}
      </TableHeader>
      <SeatedPeople view={view} />
      <div className={style.table}>
        <TableCanvas {...props} scene={scene} />
        {hand && (hasCards || hand.kind.cards.length > 0) && <HandStrip {...props} hand={hand.kind} scene={scene} />}
      </div>
    </TableArea>
  )
}
