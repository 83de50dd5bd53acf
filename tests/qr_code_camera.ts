import { encodeQR } from 'qr'
import { vi } from 'vitest'

/** Replaces the camera by one that sees a QR code. Call the returned function to restore it. */
export const showCodeToCamera = (text: string) => {
  const modules = encodeQR(text, 'raw')
  const canvas = document.createElement('canvas')
  const modulePixels = 8
  canvas.width = canvas.height = modules.length * modulePixels
  const context = canvas.getContext('2d')
  const draw = () => {
    for (const [y, row] of modules.entries()) {
      for (const [x, isBlack] of row.entries()) {
        if (context) context.fillStyle = isBlack ? 'black' : 'white'
        context?.fillRect(x * modulePixels, y * modulePixels, modulePixels, modulePixels)
      }
    }
  }
  draw()
  // a captured canvas only delivers frames when it is drawn
  const drawing = setInterval(draw, 50)
  const camera = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(canvas.captureStream(20))
  return () => {
    clearInterval(drawing)
    camera.mockRestore()
  }
}
