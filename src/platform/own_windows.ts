/** The windows in which people use Velwyn: the main one, and those that it draws beside itself. */
type Visit = (target: Window) => void

const windows = new Set<Window>()
const visits = new Set<Visit>()

/** One more; the answer takes it out again. */
export const addWindow = (target: Window) => {
  windows.add(target)
  for (const visit of visits) visit(target)
  return () => {
    windows.delete(target)
  }
}

/** For each that is open, and each that opens until the answer is called. */
export const inEachWindow = (visit: Visit) => {
  visits.add(visit)
  for (const target of windows) visit(target)
  return () => {
    visits.delete(visit)
  }
}

/** The person is at work in one of them. */
export const isOneInFront = () => [...windows].some(({ document }) => document.hasFocus())

if (typeof window !== 'undefined') addWindow(window)
