/** As a `ref`: scrolls to the element when it appears outside of the visible part. */
export const bringIntoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })
