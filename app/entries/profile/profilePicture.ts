import type { ImageInfos } from '@api/account/account.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'
import { uploads } from '../uploads/uploads.ts'

interface Portrait {
  image: string | null
  imageInfos: ImageInfos | null
}

function recordOf({ image, imageInfos }: Portrait): AttachmentRecord[] {
  if (!image || !imageInfos) return []
  const { index, width, height, mime } = imageInfos
  const names = { fileName: image, file_name: image, title: '' }
  return [{ ID: index, index, role: 'image', mimeType: mime, ...names, meta: { width, height } }]
}

/** Returns the upload session for a user's profile picture. Without `userID`, it is for a new user. */
export const portraitApi = (userID?: Id, portrait?: Portrait) =>
  uploads.getApi('user/image', userID ? { userID } : {}, { maxFiles: 1, uploaded: portrait && recordOf(portrait) })
