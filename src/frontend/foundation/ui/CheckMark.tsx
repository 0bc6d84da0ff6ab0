/** A tick in the current text colour. */
export function CheckMark({ size = 12 }: { size?: number }) {
  // The viewBox stays 12 units wide whatever `size` is, so the stroke scales too: at 24 it is 3
  // pixels wide.
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 12 12"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.5}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <path d="M2.4 6.4 4.9 8.8 9.6 3.6" />
    </svg>
  );
}
