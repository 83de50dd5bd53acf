/** What kind of file a name stands for, in the application's words. */

const kinds: Readonly<Record<string, readonly string[]>> = {
  image: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'avif', 'bmp', 'svg', 'heic', 'tif', 'tiff'],
  video: ['mp4', 'webm', 'mkv', 'mov', 'avi', 'm4v'],
  audio: ['mp3', 'ogg', 'opus', 'wav', 'flac', 'm4a', 'aac'],
  pdf: ['pdf'],
  text: ['txt', 'md', 'log', 'csv', 'json', 'xml', 'yml', 'yaml', 'ini', 'rtf', 'doc', 'docx', 'odt'],
  archive: ['zip', 'gz', 'tgz', 'tar', '7z', 'rar', 'xz', 'bz2', 'zst'],
}

export const fileKindOf = (name: string) => {
  const ending = /\.([a-z0-9]+)$/i.exec(name)?.[1]?.toLowerCase() ?? ''
  return Object.keys(kinds).find((kind) => kinds[kind]?.includes(ending)) ?? 'file'
}
