/** How a view gets its texts: `const l = useL()`. A change of language draws every view again that uses them. */
import { createContext, useContext } from 'react'
import type { L } from './gen/l'
import { tr } from './locales'

const Messages = createContext<L | undefined>(undefined)

export const MessagesProvider = Messages.Provider

export const useL = (): L => useContext(Messages) ?? tr
