/** Saves tables and games into the folder for downloads. Existing files aren't overwritten. */

import { tr } from '../../l10n/locales'
import { safeFileName } from '../../platform/file_name'
import { callHost, downloadsDirectory } from '../../platform/host'
import { saveNewFile } from '../../platform/host_operations'
import { attempt } from '../../toolkit/attempt'
import { gameTitleFor } from './game_title'
import type { TableProps } from './table_actions'

/** Returns the name that the file got. */
export const saveBytes = async (name: string, content: Uint8Array) => {
  // `safeFileName` would drop everything before a slash
  const safeName = safeFileName(name.replace(/[/\\]/g, '_'))
  const path = await callHost(saveNewFile, { directory: await downloadsDirectory(), name: safeName, content })
  return path.split(/[/\\]/).at(-1) ?? safeName
}

export const saveTableFile = ({ view, actions }: TableProps) =>
  attempt(async () => {
    const bytes = await actions.controller.saveTable(view.key)
    const name = await saveBytes(`${gameTitleFor(tr, view.kind, view.name)}.vwsave`, bytes)
    actions.say(tr.tableSaved(name))
  })
