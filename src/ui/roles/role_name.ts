/** The name of a role. The one that every member has is translated. */
import type { L } from '../../l10n/gen/l'

/** The role that every member has. */
export const everyone = 0

export const roleName = (l: L, { roleId, name }: { readonly roleId: number; readonly name: string }) =>
  roleId === everyone ? l.roleEveryone : name
