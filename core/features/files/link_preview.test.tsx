/*
 * Tests how the address of a link becomes a preview, with a fake host in place of the web.
 * `hostWith` turns a table of addresses into such a host, and `previewLink` asks it for the page
 * and then for the picture that the page names. Arguments and answers pass through the wire codecs
 * on the way.
 */
import { expect, test } from 'vitest'
import { decode, encode } from '../../../src/core_bridge/wire'
import { fetchPublic } from '../../../src/platform/host_operations'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { drawPicture } from '../../../tests/pictures'
import type { CallHost } from '../../page/store'
import { previewLink } from './link_preview'

type Pages = Readonly<
  Record<string, { readonly type: string; readonly content: Uint8Array; readonly address?: string }>
>

/** A host that finds only these pages on the web. */
const hostWith =
  (pages: Pages): CallHost =>
  async (operation, args) => {
    const { address } = decode(fetchPublic.args, encode(operation.args, args))
    const page = pages[address]
    // The spread comes last, so a page's own `address` replaces the requested one, as after a
    // redirect.
    const answer = page && { address, isWhole: true, ...page }
    return decode(operation.result, encode(fetchPublic.result, answer))
  }

const html = (head: string) => ({ type: 'text/html; charset=utf-8', content: new TextEncoder().encode(head) })

test('a preview has the title and description that the page gives, and its picture made smaller', async () => {
  const page = html(`<title>no</title><meta property="og:title" content="Caf&eacute; &amp; Garden">
    <meta name=description content=' Open daily. '><meta content="/front.png" property="og:image">`)
  const preview = await previewLink(
    hostWith({
      'https://short.example/x': { ...page, address: 'https://www.cafe.example/home' },
      'https://www.cafe.example/front.png': { type: 'image/png', content: await drawPicture(1440, 1440) },
    }),
    'https://short.example/x',
  )
  // `/front.png` is resolved against the address that answered, but the preview keeps the
  // requested one. The square of 1440 must fit into 720 × 400, so the height decides: 400 × 400.
  expect(preview).toMatchObject({
    address: 'https://short.example/x',
    title: 'Café & Garden',
    description: 'Open daily.',
    siteName: 'cafe.example',
    pictureWidth: 400,
    pictureHeight: 400,
  })
  expect(readPictureHeader(preview?.picture ?? new Uint8Array())).toMatchObject({ width: 400 })
})

test('pages with an old charset can be read, and files and empty pages get no preview', async () => {
  const old = Uint8Array.from('<meta charset=windows-1251><title>\xcf\xf0\xe8\xe2\xe5\xf2</title>', (c) =>
    c.charCodeAt(0),
  )
  const host = hostWith({
    'https://old.example/': { type: 'text/html', content: old },
    'https://file.example/': { type: 'application/zip', content: new Uint8Array(9) },
    'https://empty.example/': html('<script>document.title = "run"</script>'),
  })
  expect(await previewLink(host, 'https://old.example/')).toMatchObject({ title: 'Привет', pictureWidth: 0 })
  // In this order: not HTML, a title that only a script would set, and an address that isn't in
  // the table.
  for (const address of ['https://file.example/', 'https://empty.example/', 'https://gone.example/']) {
    expect(await previewLink(host, address)).toBeUndefined()
  }
})

test('no page can make the window hang by how it nests its tags', async () => {
  // The numbers make the tags differ, since a parser keeps at most three equal formatting tags
  // open. Each later `<p>x` would open all 1000 again.
  const nested = Array.from({ length: 1000 }, (_, i) => `<b ${i}>`).join('')
  const bomb = `<!doctype html><html><head><!-- <title>Old</title> --><title>a < b</title><p>${nested}</p>${'<p>x'.repeat(200)}`
  const start = performance.now()
  const preview = await previewLink(hostWith({ 'https://evil.example/': html(bomb) }), 'https://evil.example/')
  expect(preview).toMatchObject({ title: 'a < b' })
  expect(performance.now() - start).toBeLessThan(2000)
})
