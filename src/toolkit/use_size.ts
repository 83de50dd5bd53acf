/** Measures an element, for content that is positioned by numbers. The size is undefined until the element is on the screen. */
import { useCallback, useState } from 'react'

export interface Size {
  readonly width: number
  readonly height: number
}

/** `const [measured, size] = useSize()`, then `<div ref={measured}>`. */
export const useSize = () => {
  const [size, setSize] = useState<Size>()
  const measured = useCallback((element: HTMLElement | null) => {
    if (!element) return undefined
    const observer = new ResizeObserver(([entry]) => {
      if (entry) setSize({ width: entry.contentRect.width, height: entry.contentRect.height })
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return [measured, size] as const
}
