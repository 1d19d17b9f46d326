import { ajax } from '@/core/ajax.ts'
import { appHistory } from '@/core/appHistory.ts'
import { getAreaURL, getItemURL } from '@/core/entryTypes.ts'
import { rights } from '@/core/rights.ts'
import { router } from '@/core/router.ts'
import { hotelTimezone } from '@/core/timeZones.ts'
import { useEditLock } from '@/entries/form/useEditLock.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { usualTemplate, type ContentRole } from '@/entries/form/useFormContent.ts'
import { queuedFile } from '@/entries/uploads/queuedFile.ts'
import { lang } from '@/i18n/lang.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import type { Id } from '@api/common.ts'
import { wordsOfPost, type PostAnswer, type PostKind, type PostRecord, type SavePostAnswer } from '@api/posts.ts'
import type { TemplateOptions, TemplateRecord } from '@api/templates.ts'
import { ideaCategories } from '../ideaCategories.ts'
import { formTitles } from './formTitles.ts'
import { newPostForm, type PostForm } from './postForm.ts'
import { postFormState } from './postFormState.ts'
import { endFromTemplate, fromPost, savePath, templateEnd, toRequest, type SaveContext } from './postRequest.ts'

/** A post that was read or saved, with its files beside it. */
interface Known {
  post: PostRecord
  attachements: AttachmentRecord[]
}

/** Writing and changing news, handovers and ideas. */
export function usePostForm(kind: PostKind) {
  const state = postFormState(kind)
  const { form, files, quorlID, template, opened, changedID } = state
  const { values } = form
  const { path } = wordsOfPost(kind)
  const leave = () => appHistory.goBack() || router.replace(getAreaURL(kind))
  const lock = useEditLock(leave)
  /** The files of whatever this form is saved to, by its number. */
  const filesThere = new Map<string, AttachmentRecord[]>()
  let formerTemplateID: Id | undefined

  function know(answer: PostAnswer | SavePostAnswer): Known {
    const post = answer[kind]!
    const { attachements = [] } = answer
    filesThere.set(String(post.ID), attachements)
    return { post, attachements }
  }
  const read = async (ID: Id, background = true) =>
    ajax(`${path}.json/${ID}`, { params: background ? { background } : {} }).get<PostAnswer>(false)

  async function valuesOf(post: PostRecord): Promise<PostForm> {
    if (kind === 'idea') await ideaCategories.ready().catch(() => undefined)
    return fromPost(post, ideaCategories.nameOf(post.categoryID))
  }

  async function openEntry() {
    const answer = await read(changedID!, false)
    const { post, attachements } = know(answer)
    quorlID.value = post.quorlID
    formerTemplateID = post.templateID
    form.fill(await valuesOf(post))
    files.begin({ ...post, attachements }, { [`${kind}ID`]: post.ID })
    void lock.take({ itemType: kind, itemID: post.ID, quorlID: post.quorlID }, answer.isLocked)
  }

  async function fill({ post, attachements }: Known, role: ContentRole, { options }: TemplateRecord) {
    if (role !== 'template') quorlID.value = post.quorlID
    const found: PostForm = {
      ...(await valuesOf(post)),
      ...(role === 'draft' ? {} : endFromTemplate(options)),
      ...options.tmFields,
    }
    const isLate = !changedID && found.publishTime === 'datetime' && Number(found.createTime) * 1000 <= Date.now()
    form.fill({
      ...found,
      public: state.audienceFor(found.public),
      ...(isLate && { publishTime: 'now', createTime: newPostForm().createTime }),
      ...(state.recipient.length && { recipientList: state.recipient }),
    })
    const given = { ...post, attachements }
    if (role === 'template') await files.beginTemplate(given)
    else files.begin(given, role === 'itself' ? { [`${kind}ID`]: post.ID } : undefined)
  }

  async function begin() {
    const waiting = queuedFile.take()
    if (waiting) void files.uploadApi.value.uploadAll([waiting])
    form.fill({ recipientList: state.recipient })
    await rights.ready().catch(() => undefined)
    form.fill({ public: state.audienceFor(-1) })
  }

  /** Sends what stands in the form, in place of the post `changedID` if there is one. */
  async function store(target: Pick<SaveContext, 'role' | 'changedID'>): Promise<SavePostAnswer> {
    const { role, changedID: ID } = target
    // The link is a help, and no reason to lose the rest.
    await files.linkOrigin(opened.subject).catch(failure => console.warn('The origin is not named.', failure))
    const isOwn = Boolean(ID) && role !== 'draft'
    const request = toRequest(values, {
      ...target,
      kind,
      quorlID: quorlID.value,
      templateID: template.value?.ID ?? formerTemplateID ?? usualTemplate(kind, quorlID.value),
      ticket: await files.ticketFor(isOwn, filesThere.get(String(ID))),
      isCopy: Boolean(changedID),
      timezone: hotelTimezone(),
    })
    return ajax(savePath({ kind, changedID: ID })).post<SavePostAnswer>(request, !role)
  }

  async function storeContent(role: 'draft' | 'template', former?: Pick<TemplateRecord, 'itemID'>) {
    const { post, attachements } = know(await store({ role, changedID: former?.itemID }))
    const { deactivate, deactivateOn, deactivateActivity, deactivateTime } = post
    const { public: audience, publishTime, createTime } = values
    const options: TemplateOptions = {
      deactivate,
      deactivateOn,
      deactivateActivity,
      deactivateTime,
      ...(role === 'draft'
        ? { tmFields: { public: audience, publishTime, createTime } }
        : { tmFields: { public: audience }, ...templateEnd(values) }),
      ...(role === 'draft' && changedID && { isEdit: true, originalPostID: changedID }),
    }
    return { itemID: post.ID, quorlID: post.quorlID, options, content: { ...post, attachements } }
  }

  const entryForm = useEntryForm<Known, SavePostAnswer>({
    files,
    opened,
    isChange: Boolean(changedID),
    kind,
    quorlID: () => quorlID.value,
    template,
    titles: formTitles[kind],
    entryTitle: () => values.title,
    place: () => state.quorlName.value,
    saveText: () => lang.t('Save', 'tasks'),
    isChanged: () => form.changed || files.uploadApi.value.ticket !== null,
    snapshot: () => JSON.stringify([values, files.uploadApi.value.uploaded.map(({ ID }) => ID)]),
    begin,
    openEntry,
    read: async ID => know(await read(ID)),
    fill,
    savedTime: ({ post }) => post.lastChange,
    storeContent,
    save: isOwn => files.whenThere(() => form.submit(() => store({ changedID: isOwn ? undefined : changedID }))),
    entryOf(saved) {
      const item = saved[kind]!
      return { item, url: getItemURL({ itemType: kind, ID: item.ID }) }
    },
    leave,
  })
  return { ...state, ...entryForm, uploadApi: files.uploadApi }
}

export type PostFormApi = ReturnType<typeof usePostForm>
