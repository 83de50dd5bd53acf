/** The person's own status: reads it, and lets them choose another. */
import { Presence, presenceOf } from '../../background/presence'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import { StatusDot, statusText } from './presence'

const statuses = ['online', 'idle', 'dnd', 'invisible'] as const

/** The status that others see: the chosen one, or "idle" if an online person has been inactive for a while. */
export const ownStatus = async (me: string) => {
  const chosen = (await quietly(core.statusOwn())) ?? 'online'
  return chosen === 'online' && presenceOf(me) === 'idle' ? 'idle' : chosen
}

const setStatus = async (status: core.Status) => {
  await attempt(() => core.setStatus({ status }), tr.actionFailed)
  await Presence.refresh()
}

export const statusActions = (current: string): readonly Action[] => {
  const explanations = {
    online: undefined,
    idle: tr.statusIdleExplain,
    dnd: tr.statusDndExplain,
    invisible: tr.statusInvisibleExplain,
  }
  return statuses.map((status) => ({
    key: status,
    label: statusText(tr, status),
    detail: explanations[status],
    icon: <StatusDot status={status === 'invisible' ? 'offline' : status} size={12} />,
    checked: status === current,
    run: () => setStatus(status),
  }))
}
