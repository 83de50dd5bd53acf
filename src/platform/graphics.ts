/** Finds out whether the graphics chip or the processor draws the page. */

let renderer: string | undefined

const ask = () => {
  const canvas = new OffscreenCanvas(1, 1)
  const context = canvas.getContext('webgl')
  const details = context?.getExtension('WEBGL_debug_renderer_info')
  const answer: unknown = details && context?.getParameter(details.UNMASKED_RENDERER_WEBGL)
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  return typeof answer === 'string' ? answer : ''
}

/** The name of the renderer; empty if the browser doesn't tell. */
export const graphicsRenderer = () => {
  renderer ??= ask()
  return renderer
}

export const isSoftware = (renderer: string) =>
  /llvmpipe|softpipe|swrast|swiftshader|software rasterizer/i.test(renderer)
