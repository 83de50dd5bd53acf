/** The next file dialog returns these files, as if the person had chosen them. Without files it is cancelled. */
export const chooseFiles = (...files: readonly File[]) => {
  const { click } = HTMLInputElement.prototype
  HTMLInputElement.prototype.click = function (this: HTMLInputElement) {
    HTMLInputElement.prototype.click = click
    const chosen = new DataTransfer()
    for (const file of files) chosen.items.add(file)
    this.files = chosen.files
    this.dispatchEvent(new Event(files.length > 0 ? 'change' : 'cancel'))
  }
}
