/** The build replaces this with the version. */
declare const VERSION: string
