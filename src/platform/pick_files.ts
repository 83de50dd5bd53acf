/** Lets the person choose files; none when they change their mind. */

interface Wanted {
  /** Endings such as ".png", or types such as "image/png", joined by commas; all files without it. */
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
