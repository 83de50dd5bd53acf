/** Every operation and record of the core, for `import * as core`. */
import * as all from './api/all'
import { nameOperations } from './operations'

export * from './api/all'

nameOperations(all)
