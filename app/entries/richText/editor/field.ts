import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'

/** Who can be mentioned in a text: a person, or a group (which has `meta`). */
export interface Mentionable {
  ID: Id
  name: string
  /** What tells people of one name apart, such as their position. */
  detail?: string
  meta?: { color?: string }
}

/** A picture or a video that the server keeps now. */
export type StoredPicture = Pick<AttachmentRecord, 'role' | 'fileName' | 'title' | 'meta'>

export interface TextFieldProps {
  /** What the field is for: shown while it is empty, and told by screen readers. */
  label: string
  /** Why the text can't be taken, shown below the field. */
  error?: string
  /** The longest text, in characters of its markup. */
  charCount?: number
  /** Offers people and groups behind an "@". Without it there are no mentions. */
  searchPeople?: (text: string) => Promise<Mentionable[]> | Mentionable[]
  /** Takes pasted and chosen pictures and videos over and gives back where they are. Without it the text has none. */
  savePictures?: (pictures: File[]) => Promise<StoredPicture[]>
  /** The files of the entry or comment, those just uploaded included; they open the pictures in the text. */
  attachments?: AttachmentRecord[]
  /** Words in the place of which the server puts something, for whoever writes a template. */
  shortCodes?: { shortCode: string; description: string }[]
  autofocus?: boolean
  disable?: boolean
}
