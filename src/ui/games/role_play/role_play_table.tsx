/**
 * The screen of a role-play table, with a map for everybody and a game master who runs it. The application doesn't show it yet.
 */

import SheetsIcon from '@mui/icons-material/DescriptionOutlined'
import WaitingIcon from '@mui/icons-material/HourglassEmptyRounded'
import MapsIcon from '@mui/icons-material/MapOutlined'
import SaveIcon from '@mui/icons-material/SaveOutlined'
import { useState } from 'react'
import { useL } from '../../../l10n/use_l'
import { saveTableFile } from '../save_file'
import type { TableProps } from '../table_actions'
import { TableButton } from '../table_button'
import { HeaderChip, TableHeader } from '../table_header'
import { RolePlayMap } from './role_play_map'
import { RolePlayPanel } from './role_play_panel'
import style from './role_play_table.module.css'
import { type DndTool, toolsOf } from './role_play_tools'

/**
 * An absent host comes first, whoever runs the table, then the game master's own chip. For others
 * it names the game master, and without a name there is no chip.
 */
const MasterChip = ({ view }: Pick<TableProps, 'view'>) => {
  const l = useL()
  const { youGm = false, gmName = '' } = view.dnd ?? {}
  if (view.hostAway)
    return <HeaderChip label={l.dndWaitingForGm} tone="warning" icon={<WaitingIcon sx={{ fontSize: 13 }} />} />
  if (youGm) return <HeaderChip label={l.dndYouAreGm} tone="warning" />
  return gmName && <HeaderChip label={l.dndGm(gmName)} />
}

export const RolePlayTable = (props: TableProps) => {
  const { view, actions } = props
  const l = useL()
  // Moving is a tool of everybody, so the first choice is in the list of players too. The map gets
  // the chosen tool, the panel doesn't need it.
  const [tool, setTool] = useState<DndTool>('move')
  const { dnd } = view
  // Has to stay below the hooks, which React must call in the same order each time. From here on,
  // `dnd` is known to be there and is handed on as a property of its own.
  if (!dnd) return null
  // Both the button for maps and the one for sheets only show this message.
  const sayWhereTheyAre = () => actions.say(l.dndMapsComeWithGame)
  // The tools are listed by the same `toolsOf` and `youGm` as the hint in the map, so the chosen
  // one has its hint there. While the host is away, the choice can't be changed, but it is kept.
  return (
    <>
      <TableHeader
        {...props}
        title={[dnd.campaign, dnd.map].filter(Boolean).join(' · ')}
        // the chip says who runs the table
        subtitle=""
        chips={<MasterChip view={view} />}
      >
        <TableButton name="dnd-maps" label={l.dndMaps} icon={<MapsIcon />} onPress={sayWhereTheyAre} />
        <TableButton name="dnd-sheets" label={l.dndSheets} icon={<SheetsIcon />} onPress={sayWhereTheyAre} />
        {dnd.youGm && (
          <TableButton name="table-save" label={l.tableSave} icon={<SaveIcon />} onPress={() => saveTableFile(props)} />
        )}
      </TableHeader>
      <div className={style.places}>
        <div className={style.field}>
          <div className={style.tools}>
            {toolsOf(l, dnd.youGm).map(({ tool: shown, label, Icon }) => (
              <button
                key={shown}
                type="button"
                data-key={`dnd-tool-${shown}`}
                aria-label={label}
                data-tip={label}
                aria-pressed={shown === tool}
                disabled={view.hostAway}
                className={style.tool}
                onClick={() => setTool(shown)}
              >
                <Icon />
              </button>
            ))}
          </div>
          <RolePlayMap {...props} dnd={dnd} tool={tool} />
        </div>
        <RolePlayPanel {...props} dnd={dnd} />
      </div>
    </>
  )
}
