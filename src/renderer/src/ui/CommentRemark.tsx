// One message on a comment's card: who wrote it, when, and what.

export function CommentRemark({ author, when, text }: { author: string; when?: string; text: string }) {
  return (
    <div className="comment-remark">
      <header>
        <b dir="auto">{author}</b>
        {when && <time>{when}</time>}
      </header>
      <p dir="auto">{text}</p>
    </div>
  )
}
