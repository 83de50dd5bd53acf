/** Lets the person choose files. Resolves with none if they cancel. */

interface Wanted {
  /**
   * File name endings such as ".png", or types such as "image/png", separated by commas. Without it all files can be chosen.
   */
  readonly accept?: string
  readonly multiple?: boolean
}

export const pickFiles = ({ accept = '', multiple = false }: Wanted = {}) =>
  new Promise<readonly File[]>((resolve) => {
    const field = document.createElement('input')
    field.type = 'file'
    field.accept = accept
    field.multiple = multiple
    field.onchange = () => resolve([...(field.files ?? [])])
    field.oncancel = () => resolve([])
    field.click()
  })

export const bytesOf = async (file: File) => new Uint8Array(await file.arrayBuffer())
