/** Pages that the node shows in browsers: text without scripts, in light and dark. */
import { createHash } from 'node:crypto'
import { escaped } from '../model/web_text'
import type { HttpAnswer } from './http'

const style = `
:root { color-scheme: light dark; --accent: light-dark(#0a6e44, #3ddc97); --outline: light-dark(#d5dae0, #262a31) }
body {
  margin: 0; min-height: 100vh; display: grid; place-items: center;
  background: light-dark(#f6f7f9, #16181c); color: light-dark(#16181c, #e6e8eb);
  font: 1rem/1.5 system-ui, sans-serif;
}
main {
  box-sizing: border-box; width: min(32rem, 100vw - 2rem); margin: 1rem; padding: 2rem;
  background: light-dark(#fff, #1b1e23); border: 1px solid var(--outline); border-radius: 1rem; overflow-wrap: anywhere;
}
.brand { margin: 0 0 1.5rem; font-weight: 700; letter-spacing: -0.03em; color: var(--accent) }
h1 { margin: 0 0 .5rem; font-size: 1.5rem; line-height: 1.25 }
h2 { margin: 2rem 0 .25rem; font-size: 1rem }
p { margin: 0 }
ol { margin: 1rem 0 0; padding-inline-start: 1.5rem }
li { padding: .25rem 0 .25rem .25rem }
li::marker { color: var(--accent); font-weight: 700 }
`

const policy = [
  "default-src 'none'",
  `style-src 'sha256-${createHash('sha256').update(style).digest('base64')}'`,
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ')

/** An element with a text, or with others in it. */
export const element = (tag: string, content: string | readonly string[]) =>
  `<${tag}>${typeof content === 'string' ? escaped(content) : content.join('')}</${tag}>`

/** `content` has to be made with `element`, which escapes texts. */
export const webPage = (lang: string, title: string, content: readonly string[], status = 200): HttpAnswer => ({
  status,
  headers: { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': policy },
  body: `<!doctype html>
<html lang="${escaped(lang)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escaped(title)}</title>
<style>${style}</style>
</head>
<body><main><p class="brand">velwyn</p>${element('h1', title)}${content.join('')}</main></body>
</html>`,
})
