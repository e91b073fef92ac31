// The program's mark. It carries no name, so every brand shows the same.

export function BrandMark({ sizePx }: { sizePx: number }) {
  return (
    <svg width={sizePx} height={sizePx} viewBox="0 0 1024 1024" aria-hidden>
      <rect width="1024" height="1024" rx="144" fill="#15222b" />
      <path
        fill="#ffffff"
        fillRule="evenodd"
        d="M512 264c142 0 240 104 240 248s-98 248-240 248-240-104-240-248 98-248 240-248Zm0 88c-88 0-144 66-144 160s56 160 144 160 144-66 144-160-56-160-144-160Z"
      />
    </svg>
  )
}
