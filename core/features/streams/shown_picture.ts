/** What somebody's stream shows, whoever arranges it: the sheet's scenes, or the studio. */
export interface ShownPicture {
  /** As the application names it. */
  readonly source: string
  readonly track: MediaStreamTrack
  /** What is played there, where the browser knows it. */
  readonly sound: MediaStreamTrack | undefined
  /** What those who share are to know of it; empty when all is well. */
  readonly problem: string
  /** The pictures come by another track now. */
  onChange: () => void
  /** The stream shows it no longer. */
  release(): void
}

/** The studio, while it has a picture: a stream shows what is arranged there. */
export interface Arranger {
  /** Has the person choose something else; false when they closed the picker. */
  choose(source: string): Promise<boolean>
  /** The picture, with a source that is chosen first if there is none; nothing when the person closed the picker. */
  show(source: string): Promise<ShownPicture | undefined>
}
