/** As a `ref`: what appears out of sight is scrolled to. */
export const bringIntoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })
