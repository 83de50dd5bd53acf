/** How a role is called: that of every member has its name from the language. */
import type { L } from '../../l10n/gen/l'

/** The role that every member has. */
export const everyone = 0

export const roleName = (l: L, { roleId, name }: { readonly roleId: number; readonly name: string }) =>
  roleId === everyone ? l.roleEveryone : name
