/** What the person's own stream shows: a `Scene` of the share sheet, or the studio's `Stage`. */
export interface ShownPicture {
  /** The source, as the application names it. */
  readonly source: string
  readonly track: MediaStreamTrack
  /** The sound that was captured with the picture, if the browser provides it. */
  readonly sound: MediaStreamTrack | undefined
  /** A notice for the person who shares; empty if all is well. */
  readonly problem: string
  /** Called when `track` has been replaced. */
  onChange: () => void
  /** The stream no longer shows this picture. */
  release(): void
}

/** The studio: while it is open, the stream shows what is arranged there. */
export interface Arranger {
  /** Lets the person choose another source. Returns false if they have closed the picker. */
  choose(source: string): Promise<boolean>
  /**
   * Returns the studio's picture. If that has no source yet, the person chooses one first, as with `choose`. Undefined if they
   * have closed the picker.
   */
  show(source: string): Promise<ShownPicture | undefined>
}
