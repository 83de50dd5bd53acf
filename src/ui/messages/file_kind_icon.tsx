/** The icon for a kind of file. The core names the kinds. */
import AudioIcon from '@mui/icons-material/AudioFileOutlined'
import TextIcon from '@mui/icons-material/DescriptionOutlined'
import ArchiveIcon from '@mui/icons-material/FolderZipOutlined'
import ImageIcon from '@mui/icons-material/ImageOutlined'
import FileIcon from '@mui/icons-material/InsertDriveFileOutlined'
import FilmIcon from '@mui/icons-material/MovieOutlined'
import PdfIcon from '@mui/icons-material/PictureAsPdfOutlined'
import type SvgIcon from '@mui/material/SvgIcon'

const icons: Readonly<Record<string, typeof SvgIcon>> = {
  image: ImageIcon,
  video: FilmIcon,
  audio: AudioIcon,
  pdf: PdfIcon,
  text: TextIcon,
  archive: ArchiveIcon,
}

export const fileKindIcon = (kind: string) => icons[kind] ?? FileIcon
