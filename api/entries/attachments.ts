import type { Answer, Flag, Id } from '../common.ts'

/** One file, link or linked entry of an entry, a comment or a checklist answer. */
export interface AttachmentRecord {
  ID: Id
  /** The number within its session or pool; goes back with remove, crop and replace. */
  index: number
  /** "checklist", "template", "{type}/origin" and "{type}/followUp" stand for linked entries. */
  role: 'image' | 'video' | 'attachement' | (string & {})
  /** "link/external" for a link. */
  mimeType: string
  /** Below the server root; a link's address stands here too. */
  fileName: string
  /** The same path. */
  file_name: string
  title: string
  /** Proves, with the ID and the file token, that the file may be opened. Links and linked entries have none. */
  hash?: string
  hidden?: Flag
  doNotShow?: Flag
  meta?: AttachmentMeta
  /** The linked entry, as the app handed it over. */
  item?: unknown
}

export interface AttachmentMeta {
  width?: number
  height?: number
  /** Path of a video's preview picture. */
  preview?: string
  /** Path of a video that browsers can play; others can only be downloaded. */
  mp4?: string
  /** Preview picture and text of a link. */
  image?: string
  description?: string
}

export type AttachmentSort = 'ID' | 'ID_desc' | 'natural' | 'natural_desc'

export interface AttachmentPool {
  ID: Id
  sort: AttachmentSort
}

/** An opaque text; the save of the form sends it. */
export type UploadTicket = string

/** POST {uploadPath}/getTicket */
export interface TicketAnswer extends Answer {
  ticket: UploadTicket
  /** In bytes. An upload that is refused with status 413 says it, too. */
  maxFileSize?: number
  /** The numbers of the files that the form begins with. Missing where it begins with none, or with those of an entry that is gone. */
  files?: number[]
}

/** POST {uploadPath}/add, addRef, addCopies, addExternalLink, uploadBase64 */
export interface UploadAnswer extends Answer {
  files: AttachmentRecord[]
  /** Why `success` is false, in the words to show. */
  error_msg?: string
}

/** Fractions of the picture's height and width. */
export interface PicturePercentages {
  top: number
  left: number
  height: number
  width: number
}

/** POST {uploadPath}/addRef */
export interface AddReferenceRequest {
  ticket: UploadTicket
  item?: unknown
  hidden?: boolean
  role: string
  directlyAddTo?: Record<string, unknown> | null
  replaceIndex?: number
}

/** POST {uploadPath}/addCopies: of the files that another entry shows */
export interface AddCopiesRequest {
  ticket: UploadTicket
  poolId: Id
  /** Only these, and also what else stands among them. */
  indexes?: number[]
}

/** POST {uploadPath}/remove: one or several */
export interface RemoveRequest {
  ticket: UploadTicket
  index?: number
  indexes?: number[]
  /** All that the form shows: what it has brought besides goes, too. */
  shown?: number[]
}

/** POST {uploadPath}/cropImage */
export interface CropRequest {
  ticket: UploadTicket
  index: number
  newPicturePercentages: PicturePercentages
}

export interface CropAnswer extends Answer {
  /** To merge into the record. */
  new?: Partial<AttachmentRecord>
}

/** POST {uploadPath}/addExternalLink */
export interface AddExternalLinkRequest {
  ticket: UploadTicket
  link: string
}

/** POST {uploadPath}/uploadBase64 */
export interface UploadBase64Request {
  ticket: UploadTicket
  baseMedia: PastedInlineImage[]
  pastedCount?: number
}

export interface PastedInlineImage {
  /** The two halves of the media type. */
  type: string
  format: string
  /** Base64, followed by one double quote. */
  baseData: string
  hash: number
}

export interface PastedImagesAnswer extends Answer {
  /** Each carries the `hash` of its item in place of the file's. */
  files?: (Omit<AttachmentRecord, 'hash'> & { hash: number })[]
}

/** POST attachements/sort */
export interface SortRequest {
  attachementPoolID: Id
  sort: AttachmentSort
}

/** POST attachements/rename */
export interface RenameRequest {
  attachementID: Id
  /** With its extension. */
  name: string
}

/** POST attachements/zipped */
export interface ZipRequest {
  attachements: Id[]
}

/** The archive is fetched from uploads/zip/{requestID}.zip */
export interface ZipAnswer extends Answer {
  requestID: string
}
