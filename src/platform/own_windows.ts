/** All windows of the application: the main one, and those that it opens beside it. */
type Visit = (target: Window) => void

const windows = new Set<Window>()
const visits = new Set<Visit>()

/** Returns a function that removes the window again. */
export const addWindow = (target: Window) => {
  windows.add(target)
  for (const visit of visits) visit(target)
  return () => {
    windows.delete(target)
  }
}

/** Calls `visit` for each open window, and for each that opens later. Returns a function that ends this. */
export const inEachWindow = (visit: Visit) => {
  visits.add(visit)
  for (const target of windows) visit(target)
  return () => {
    visits.delete(visit)
  }
}

/** Whether the person is using one of these windows. */
export const isOneInFront = () => [...windows].some(({ document }) => document.hasFocus())

if (typeof window !== 'undefined') addWindow(window)
