import type { Answer, Flag, Id } from '../common.ts'

/** A file, link or linked entry that belongs to an entry, a comment or a checklist answer. */
export interface AttachmentRecord {
  ID: Id
  /** Number within its upload session or pool. Identifies the file in remove, crop and replace requests. */
  index: number
  /** "checklist", "template", "{type}/origin" and "{type}/followUp" are linked entries. */
  role: 'image' | 'video' | 'attachement' | (string & {})
  /** "link/external" for links. */
  mimeType: string
  /** Path relative to the server root, or the URL of a link. */
  fileName: string
  /** Same as `fileName`. */
  file_name: string
  title: string
  /** Grants access to the file, together with its ID and the file token. Missing for links and linked entries. */
  hash?: string
  hidden?: Flag
  doNotShow?: Flag
  meta?: AttachmentMeta
  /** The linked entry, as the app sent it. */
  item?: unknown
}

export interface AttachmentMeta {
  width?: number
  height?: number
  /** Path of a preview picture for a video. */
  preview?: string
  /** Path of a version that browsers can play. Without it, the video can only be downloaded. */
  mp4?: string
  /** Preview picture and description of a link. */
  image?: string
  description?: string
}

export type AttachmentSort = 'ID' | 'ID_desc' | 'natural' | 'natural_desc'

export interface AttachmentPool {
  ID: Id
  sort: AttachmentSort
}

/** Identifies the files uploaded for a form. Sent when the form is saved. */
export type UploadTicket = string

/** POST {uploadPath}/getTicket */
export interface TicketAnswer extends Answer {
  ticket: UploadTicket
  /** In bytes. Also sent with status 413 if an upload is too large. */
  maxFileSize?: number
  /**
   * Indexes of the files that the form starts with. Missing if there are none, or if they belong to a deleted entry.
   */
  files?: number[]
}

/** POST {uploadPath}/add, addRef, addCopies, addExternalLink, uploadBase64 */
export interface UploadAnswer extends Answer {
  files: AttachmentRecord[]
  /** Why `success` is false, as text for the user. */
  error_msg?: string
}

/** Fractions of the picture's height and width, from 0 to 1. */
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

/** POST {uploadPath}/addCopies: copies files from the pool of another entry. */
export interface AddCopiesRequest {
  ticket: UploadTicket
  poolId: Id
  /** IDs of the files to copy. The default is all attachments, but no linked entries. */
  indexes?: number[]
}

/** POST {uploadPath}/remove: removes one or several files. */
export interface RemoveRequest {
  ticket: UploadTicket
  index?: number
  indexes?: number[]
  /**
   * Indexes of all files that are visible in the form. The server removes all other files of the upload session, too.
   */
  shown?: number[]
}

/** POST {uploadPath}/cropImage */
export interface CropRequest {
  ticket: UploadTicket
  index: number
  newPicturePercentages: PicturePercentages
}

export interface CropAnswer extends Answer {
  /** Changed fields, to be merged into the record. */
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
  /** The two parts of the media type, such as "image" and "png". */
  type: string
  format: string
  /** Base64, followed by a double quote. */
  baseData: string
  hash: number
}

export interface PastedImagesAnswer extends Answer {
  /** `hash` is that of the pasted image, not that of the file. */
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
  /** Including the file extension. */
  name: string
}

/** POST attachements/zipped */
export interface ZipRequest {
  attachements: Id[]
}

/** The client downloads the archive from uploads/zip/{requestID}.zip */
export interface ZipAnswer extends Answer {
  requestID: string
}
