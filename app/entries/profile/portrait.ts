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

/** The picture of a person, for the form that changes it; without one, that of somebody who is being registered. */
export const portraitApi = (userID?: Id, portrait?: Portrait) =>
  uploads.getApi('user/image', userID ? { userID } : {}, { maxFiles: 1, uploaded: portrait && recordOf(portrait) })
