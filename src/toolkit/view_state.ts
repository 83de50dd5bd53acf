/** Base class for the state of a view. It owns timers, listeners and the like, and ends them when the view is removed. */
import { compareShallow, configure, reaction } from 'mobx'
import { useEffect, useState } from 'react'
import { Owner } from '../platform/owner'

// states are changed by plain assignments. `runInAction` is only for several changes that must be shown together.
configure({ enforceActions: 'never' })

export abstract class ViewState extends Owner {
  /** Runs once, when the view is on the screen. */
  start() {}

  /** Calls `act` whenever the result of `read` has changed. */
  react<T>(read: () => T, act: (value: T) => void, { fireImmediately = false } = {}) {
    return this.own(reaction(read, act, { fireImmediately, equals: compareShallow }))
  }
}

/** Creates the state when the view is first drawn, and disposes it when the view is removed. */
export const useViewState = <S extends ViewState>(create: () => S): S => {
  const [state] = useState(create)
  useEffect(() => {
    state.start()
    return () => state.dispose()
  }, [state])
  return state
}
