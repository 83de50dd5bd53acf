/** The tools of a role-play map. The chosen one decides what a press or a drag does. */
import FogIcon from '@mui/icons-material/CloudOutlined'
import MoveIcon from '@mui/icons-material/PanToolOutlined'
import PingIcon from '@mui/icons-material/PlaceOutlined'
import MeasureIcon from '@mui/icons-material/StraightenOutlined'
import MasterIcon from '@mui/icons-material/VisibilityOutlined'
import type { L } from '../../../l10n/gen/l'

/** "gm" hides tokens from the players, or shows them. */
export type DndTool = 'move' | 'measure' | 'fog' | 'gm' | 'ping'

interface ToolEntry {
  readonly tool: DndTool
  readonly label: string
  readonly hint: string
  readonly Icon: typeof FogIcon
  readonly isForMaster?: boolean
}

export const toolsOf = (l: L, youGm: boolean) => {
  const tools: readonly ToolEntry[] = [
    { tool: 'move', label: l.dndMove, hint: l.dndMoveHelp, Icon: MoveIcon },
    { tool: 'measure', label: l.dndMeasure, hint: l.dndMeasureHelp, Icon: MeasureIcon },
    { tool: 'fog', label: l.dndFogBrush, hint: l.dndFogBrushHelp, Icon: FogIcon, isForMaster: true },
    { tool: 'gm', label: l.dndGmLayer, hint: l.dndGmLayerHelp, Icon: MasterIcon, isForMaster: true },
    { tool: 'ping', label: l.dndPing, hint: l.dndPingHelp, Icon: PingIcon },
  ]
  return tools.filter(({ isForMaster }) => youGm || !isForMaster)
}
