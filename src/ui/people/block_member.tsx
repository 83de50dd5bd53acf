/** Blocks people, which hides their messages, and unblocks them. */
import BlockIcon from '@mui/icons-material/BlockRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'

type Person = Pick<core.MemberView, 'userId' | 'name'>

/**
 * Blocking and unblocking one person both go through `home.change`. Its result tells the callers
 * whether to go on: they show a notice only if it is truthy.
 */
const setBlocked = (home: HomeScreenState, { userId, name }: Person, blocked: boolean) =>
  home.change(
    () => core.setBlocked({ userId, blocked }),
    (error) => tr.memberChangeFailed({ name, error }),
  )

export const unblock = async (home: HomeScreenState, person: Person) => {
  if (await setBlocked(home, person, false)) showNotice(tr.memberUnblocked(person.name))
}

/** Blocks somebody without a question. The notice offers to undo it. */
export const block = async (home: HomeScreenState, person: Person) => {
  if (!(await setBlocked(home, person, true))) return
  showNotice(tr.memberBlocked(person.name), {
    key: 'undo-block',
    label: tr.memberUnblock,
    run: () => unblock(home, person),
  })
}

/** Blocks several people at once, for example all who send unwanted invitations. */
export const blockAll = async (home: HomeScreenState, people: readonly Person[]) => {
  // The requests run at the same time but count as one change. `Promise.all` rejects with the
  // first error and doesn't cancel the rest, so some people may be changed even then. The message
  // names everybody in the list.
  const setAll = (blocked: boolean) =>
    home.change(
      () => Promise.all(people.map(({ userId }) => core.setBlocked({ userId, blocked }))),
      (error) => tr.memberChangeFailed({ name: people.map(({ name }) => name).join(', '), error }),
    )
  if (await setAll(true))
    showNotice(tr.inviteAllBlocked, { key: 'undo-block', label: tr.memberUnblock, run: () => setAll(false) })
}

export const blockAction = (home: HomeScreenState, member: Person): Action => {
  // Read once, when the action is created. The key, the label and `run` all follow from this
  // value, so an open menu does what its label says even if the set changes meanwhile.
  const blocked = home.data.blocked.has(member.userId)
  return {
    key: blocked ? 'unblock' : 'block',
    label: blocked ? tr.memberUnblock : tr.memberBlock,
    icon: <BlockIcon />,
    run: () => (blocked ? unblock(home, member) : block(home, member)),
  }
}
