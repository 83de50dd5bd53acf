/** The preview of a link: the page's site, title, description and picture. */
import type { ReactNode } from 'react'
import style from './link_preview_box.module.css'
import { isWebAddress, webLink } from './open_link'

/** Has the fields that previews of sent messages and of messages being written have in common. */
interface LinkedPage {
  readonly address: string
  readonly title: string
  readonly description: string
  readonly siteName: string
  /** In pixels; 0 if the page has no picture. */
  readonly pictureWidth: number
  readonly pictureHeight: number
}

interface LinkPreviewBoxProps {
  readonly page: LinkedPage
  /** The page's picture, already drawn. */
  readonly picture?: ReactNode
  /** Shown beside the texts. */
  readonly action?: ReactNode
}

const mostWidth = 360
const mostHeight = 200

export const LinkPreviewBox = ({ page, picture, action }: LinkPreviewBoxProps) => {
  const { address, title, description, pictureWidth, pictureHeight } = page
  // the address comes from the sender, and may not lead to the web
  const isLink = isWebAddress(address)
  // the real host, because a page could give the name of another site
  const siteName = isLink ? new URL(address).host.replace(/^www\./, '') : page.siteName
  const scale = Math.min(1, mostWidth / pictureWidth, mostHeight / pictureHeight)
  return (
    <div className={style.box}>
      <div className={style.page}>
        {siteName && <span className={style.site}>{siteName}</span>}
        {title &&
          (isLink ? (
            <a className={style.title} {...webLink(address)}>
              {title}
            </a>
          ) : (
            <span className={style.title}>{title}</span>
          ))}
        {description && <span className={style.description}>{description}</span>}
        {picture && pictureWidth > 0 && pictureHeight > 0 && (
          <div
            className={style.picture}
            style={{ width: pictureWidth * scale, aspectRatio: `${pictureWidth} / ${pictureHeight}` }}
          >
            {picture}
          </div>
        )}
      </div>
      {action}
    </div>
  )
}
