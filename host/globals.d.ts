/** Written into the programs when they are built. */
declare const VERSION: string
