import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'

/** A user or group that can be mentioned. Only groups have `meta`. */
export interface Mentionable {
  ID: Id
  name: string
  /** Distinguishes users with the same name, for example by position. */
  detail?: string
  meta?: { color?: string }
}

/** An uploaded picture or video. */
export type StoredPicture = Pick<AttachmentRecord, 'role' | 'fileName' | 'title' | 'meta'>

export interface TextFieldProps {
  /** Placeholder and screen reader label. */
  label: string
  error?: string
  /** Maximum length of the HTML. */
  charCount?: number
  /** Returns the users and groups to suggest after "@". Without this function, there are no suggestions. */
  searchPeople?: (text: string) => Promise<Mentionable[]> | Mentionable[]
  /** Uploads pictures and videos that were pasted or selected. Without it, the text can't contain any. */
  savePictures?: (pictures: File[]) => Promise<StoredPicture[]>
  /** The files of the entry or comment, including new uploads. They grant access to the pictures in the text. */
  attachments?: AttachmentRecord[]
  /** Placeholders that the server replaces. Used in templates. */
  shortCodes?: { shortCode: string; description: string }[]
  autofocus?: boolean
  disable?: boolean
}
