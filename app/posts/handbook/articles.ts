import { ajax } from '@/core/requests/ajax.ts'
import type {
  ArticleComparisonAnswer,
  ArticleReadersAnswer,
  ArticleRecord,
  ArticleVersionsAnswer,
  ArticleVersionsRequest,
  DeletionApprovalsAnswer,
  DiscardChangesAnswer,
  LanguageGroupAnswer,
  VersionNumber,
} from '@api/posts/articles.ts'
import type { Answer, Id } from '@api/common.ts'

type ArticleRef = Pick<ArticleRecord, 'ID'>
/** An article and the pending version that the user has reviewed. Their decision only applies to this version. */
type ReviewedArticle = Pick<ArticleRecord, 'ID' | 'pendingVersion'>

const send = (path: string, body: object = {}) => ajax(path).change<Answer>(body)

/** Requests for handbook articles. */
export const articles = {
  versions: ({ ID }: ArticleRef, request: Partial<ArticleVersionsRequest> = {}) =>
    ajax(`article/getArticleVersions/${ID}`)
      .post<ArticleVersionsAnswer>({
        versionNumber: null,
        withText: false,
        onlyNewVersions: true,
        ...request,
      })
      .then(({ versions }) => versions),
  compare: ({ ID }: ArticleRef, versionA: VersionNumber, versionB: VersionNumber) =>
    ajax(`article/showArticleVersionComparison/${ID}`)
      .post<ArticleComparisonAnswer>({ versionA, versionB })
      .then(({ versionComparison }) => versionComparison),
  readers: ({ ID }: ArticleRef, versionNumber: number) =>
    ajax(`article/getArticleVersionRead/${ID}`)
      .post<ArticleReadersAnswer>({ versionNumber })
      .then(({ recipients }) => recipients),
  remind: ({ ID }: ArticleRef, unreadID: Id[]) => send(`article/remind/${ID}/`, { unreadID }),

  approve: ({ ID, pendingVersion }: ReviewedArticle) =>
    send('article/approveArticle', { articleID: ID, approval: true, versionTime: pendingVersion?.createTime }),
  decline: ({ ID, pendingVersion }: ReviewedArticle, infoText: string) =>
    send('article/approveArticle', {
      articleID: ID,
      approval: false,
      versionTime: pendingVersion?.createTime,
      infoText,
    }),
  discard: ({ ID }: ArticleRef) =>
    ajax('article/finallyDeclineArticle').change<DiscardChangesAnswer>({ articleID: ID }),
  review: ({ ID }: ArticleRef) => send('article/updateReview', { articleID: ID }),
  /** Deletes an article. If other administrators have to agree, this only requests the deletion. */
  delete: ({ ID }: ArticleRef) => ajax(`article/delete/${ID}`).changeByGet<DiscardChangesAnswer>(),

  deleteVersions: ({ ID }: ArticleRef, versions: Id[]) => send(`article.json/${ID}/deleteVersion`, { versions }),
  activateVersion: ({ ID }: ArticleRef, versionID: Id) => send(`article.json/${ID}/activateVersion`, { versionID }),

  deletionApprovals: ({ ID }: ArticleRef) =>
    ajax(`article.json/${ID}/getDeletionApprovals`, { quiet: true }).post<DeletionApprovalsAnswer>({}),
  approveDeletion: ({ ID }: ArticleRef, approval: boolean) =>
    ajax(`article.json/${ID}/deletionApproval`).change<DiscardChangesAnswer>({ approval }),

  languages: ({ ID, langGroup }: Pick<ArticleRecord, 'ID' | 'langGroup'>) =>
    ajax(`article.json/${ID}/langGroup`).post<LanguageGroupAnswer>({ langGroup }),

  sendAsEmail: (
    { ID }: ArticleRef,
    mail: { title: string; text: string; emailAddresses: string[]; attachements: Id[] },
  ) => send('article/sendAsEmail', { articleID: ID, ...mail }),
}
