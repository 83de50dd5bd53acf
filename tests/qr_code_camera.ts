import { encodeQR } from 'qr'
import { vi } from 'vitest'

/** Replaces the camera by one that sees a QR code. Call the returned function to restore it. */
export const showCodeToCamera = (text: string) => {
  const modules = encodeQR(text, 'raw')
  const canvas = document.createElement('canvas')
  const size = 8
  canvas.width = canvas.height = modules.length * size
  const context = canvas.getContext('2d')
  const show = () => {
    for (const [y, row] of modules.entries()) {
      for (const [x, isBlack] of row.entries()) {
        if (context) context.fillStyle = isBlack ? 'black' : 'white'
        context?.fillRect(x * size, y * size, size, size)
      }
    }
  }
  show()
  const drawing = setInterval(show, 50)
  const camera = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(canvas.captureStream(20))
  return () => {
    clearInterval(drawing)
    camera.mockRestore()
  }
}
