/*
 * Connects entries with their announcements on the home page: who may announce, the requests to
 * the server, and the address of the picture. Requests about an entry send the same three
 * identifying fields, built by `entryRef`, while removal goes by the announcement's own ID. The
 * check for expected announcements makes no request but looks up the stored answer, so its path
 * and parameters have to match those of the request that loads them.
 */
import { rights } from '@/core/org/rights.ts'
import { ajax, serverAddress } from '@/core/requests/ajax.ts'
import { getFileValidationParams } from '@/core/links/files.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import type {
  AnnouncedID,
  AnnouncementAnswer,
  AnnouncementBackground,
  AnnouncementRecord,
  AnnouncementRequest,
  AnnouncementsAnswer,
  BackgroundsAnswer,
  IsAnnouncedAnswer,
} from '@api/entries/announcements.ts'
import type { Answer, Id } from '@api/common.ts'

/** The fields of an entry that are needed to announce it. */
export interface Announceable {
  itemType?: string
  type?: string
  ID?: Id
  taskID?: Id
  dayID?: Id
  quorlID: Id
  title: string
  /** HTML. */
  text: string
}

/**
 * `itemType` wins if both are set; an entry with neither gives an empty string.
 */
export const typeOf = ({ itemType, type }: Announceable) => itemType ?? type ?? ''

/**
 * A task is identified together with its day: `taskID` 7 without a day gives `{ taskID: 7, dayID:
 * 0 }`. Entries without a `taskID` must have an `ID`, which is asserted here and not checked.
 */
const getItemIdObject = ({ ID, taskID, dayID }: Announceable): AnnouncedID =>
  taskID ? { taskID, dayID: dayID ?? 0 } : { ID: ID! }

const entryRef = (entry: Announceable) => ({
  itemType: typeOf(entry),
  itemID: getItemIdObject(entry),
  quorlID: entry.quorlID,
})

export const announcements = {
  // Needs both the product and the right to edit announcements, each looked up for the entry's
  // `quorlID`.
  canAnnounce: ({ quorlID }: Pick<Announceable, 'quorlID'>) =>
    membership.hasProduct('announcements', quorlID) && Boolean(rights.hasAccess(quorlID, 'announcement', 'edit')),

  isAnnounced: (entry: Announceable) => ajax('home/isAnnounced').post<IsAnnouncedAnswer>(entryRef(entry)),
  load: async (entry: Announceable): Promise<AnnouncementRecord> =>
    (await ajax('home/getAnnouncement').post<AnnouncementAnswer>(entryRef(entry))).announcement,
  // The type of `rest` leaves out the identifying fields, because it is spread last and would
  // replace those taken from the entry.
  save: (entry: Announceable, rest: Omit<AnnouncementRequest, 'itemType' | 'itemID' | 'quorlID'>) =>
    ajax('home/editAnnouncement').change<AnnouncementAnswer>({ ...entryRef(entry), ...rest }),
  remove: (announcementID: Id, quorlID: Id) =>
    ajax('home/deleteAnnouncement').change<Answer>({ announcementID, quorlID }),

  /** Loads the announcements for the user's home page. */
  shown: () => ajax('home/getAnnouncements', { canWait: true }).postc<AnnouncementsAnswer>({ userID: user.get()?.ID }),
  /** Whether to expect announcements: true unless the cached response has none. */
  mayBeShown: () =>
    ajax('home/getAnnouncements').getStored<AnnouncementsAnswer>({ userID: user.get()?.ID })?.announcements.length !==
    0,
  backgrounds: async (): Promise<AnnouncementBackground[]> =>
    (await ajax('home/getAnnouncementBackgrounds').get<BackgroundsAnswer>()).imgs,
}

/**
 * `imgType` decides which one of the other fields is read.
 */
type Pictured = Pick<AnnouncementRecord, 'imgType' | 'predefinedImg' | 'imgUrl' | 'image'>

/** Returns the URL of an announcement's picture. Uploaded pictures are resized by the server. */
export function pictureOf({ imgType, predefinedImg, imgUrl, image }: Pictured, width: number, height: number): string {
  // An empty string means that there is no picture to show, here and in the cases below.
  if (imgType === 'predefined') return predefinedImg ? serverAddress(predefinedImg.url) : ''
  // Accepts http and https in upper or lower case. Other schemes and relative addresses give an
  // empty string.
  if (imgType === 'url') return /^https?:/i.test(imgUrl ?? '') ? imgUrl! : ''
  // Every other `imgType` counts as an uploaded picture.
  if (!image) return ''
  // The validation parameters are part of the file's address, so they are appended before it is
  // passed on for resizing.
  return ajax.fitImage(`${image.fileName}?${getFileValidationParams(image, image.fileName)}`, width, height)
}
