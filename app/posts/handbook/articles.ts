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

type Named = Pick<ArticleRecord, 'ID'>
/** What somebody decides about, as she has it before her. */
type Read = Pick<ArticleRecord, 'ID' | 'pendingVersion'>

const send = (path: string, body: object = {}) => ajax(path).change<Answer>(body)

/** What can be asked of a handbook article, and done with it. */
export const articles = {
  versions: ({ ID }: Named, request: Partial<ArticleVersionsRequest> = {}) =>
    ajax(`article/getArticleVersions/${ID}`)
      .post<ArticleVersionsAnswer>({
        versionNumber: null,
        withText: false,
        onlyNewVersions: true,
        ...request,
      })
      .then(({ versions }) => versions),
  compare: ({ ID }: Named, versionA: VersionNumber, versionB: VersionNumber) =>
    ajax(`article/showArticleVersionComparison/${ID}`)
      .post<ArticleComparisonAnswer>({ versionA, versionB })
      .then(({ versionComparison }) => versionComparison),
  readers: ({ ID }: Named, versionNumber: number) =>
    ajax(`article/getArticleVersionRead/${ID}`)
      .post<ArticleReadersAnswer>({ versionNumber })
      .then(({ recipients }) => recipients),
  remind: ({ ID }: Named, unreadID: Id[]) => send(`article/remind/${ID}/`, { unreadID }),

  approve: ({ ID, pendingVersion }: Read) =>
    send('article/approveArticle', { articleID: ID, approval: true, versionTime: pendingVersion?.createTime }),
  decline: ({ ID, pendingVersion }: Read, infoText: string) =>
    send('article/approveArticle', {
      articleID: ID,
      approval: false,
      versionTime: pendingVersion?.createTime,
      infoText,
    }),
  discard: ({ ID }: Named) => ajax('article/finallyDeclineArticle').change<DiscardChangesAnswer>({ articleID: ID }),
  review: ({ ID }: Named) => send('article/updateReview', { articleID: ID }),
  /** Where others have to agree, it is still there. */
  delete: ({ ID }: Named) => ajax(`article/delete/${ID}`).changeByGet<DiscardChangesAnswer>(),

  deleteVersions: ({ ID }: Named, versions: Id[]) => send(`article.json/${ID}/deleteVersion`, { versions }),
  activateVersion: ({ ID }: Named, versionID: Id) => send(`article.json/${ID}/activateVersion`, { versionID }),

  deletionApprovals: ({ ID }: Named) =>
    ajax(`article.json/${ID}/getDeletionApprovals`).post<DeletionApprovalsAnswer>({}),
  approveDeletion: ({ ID }: Named, approval: boolean) =>
    ajax(`article.json/${ID}/deletionApproval`).change<DiscardChangesAnswer>({ approval }),

  languages: ({ ID, langGroup }: Pick<ArticleRecord, 'ID' | 'langGroup'>) =>
    ajax(`article.json/${ID}/langGroup`).post<LanguageGroupAnswer>({ langGroup }),

  sendAsEmail: ({ ID }: Named, mail: { title: string; text: string; emailAddresses: string[]; attachements: Id[] }) =>
    send('article/sendAsEmail', { articleID: ID, ...mail }),
}
