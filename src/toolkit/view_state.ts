/** What a view's state stands on: it owns what it starts, and ends it with its view. */
import { compareShallow, configure, reaction } from 'mobx'
import { useEffect, useState } from 'react'
import { Owner } from '../platform/owner'

// states are changed by plain assignments; an action is only for several changes that must show at once
configure({ enforceActions: 'never' })

export abstract class ViewState extends Owner {
  /** Runs once, when the view is on the screen. */
  start() {}

  /** Acts whenever what `read` gives has changed. */
  react<T>(read: () => T, act: (value: T) => void, { fireImmediately = false } = {}) {
    return this.own(reaction(read, act, { fireImmediately, equals: compareShallow }))
  }
}

/** Makes the state with the view's first drawing and disposes it when the view goes. */
export const useViewState = <S extends ViewState>(create: () => S): S => {
  const [state] = useState(create)
  useEffect(() => {
    state.start()
    return () => state.dispose()
  }, [state])
  return state
}
