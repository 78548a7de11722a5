/** What a walk through the application can do in its window. */
export interface Walker {
  /** What the page in front is called. */
  title(): string;
  /** What can be tapped on the page in front, without what deletes something. */
  buttons(): WalkerButton[];
  /** Taps a button and waits for the page that it opens, if it opens one. */
  tap(name: string): Promise<Opened | undefined>;
  /** Goes back to where a tap has opened the page in front. False when that isn't shown again. */
  back(): Promise<boolean>;
  /** Goes back to the first page. */
  home(): Promise<boolean>;
}

export interface WalkerButton {
  name: string;
  /** The same for buttons of one kind, whatever they are called. */
  look: string;
}

export interface Opened {
  title: string;
  /** From the tap until the page was painted with its content, in milliseconds. */
  ms: number;
}

declare global {
  interface Window {
    walker: Walker;
  }
}

/** Runs in the window. Of buttons that look alike, such as the days of a month, only the first `alike` are tried. */
export function installWalker(alike: number) {
  const find = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)].at(-1);
  const inFront = () =>
    find('[role="dialog"][data-open]') ??
    find('section[tabindex]:not([inert], [data-closing])') ??
    find('[data-shell] > div > [data-shown]');
  const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const textOf = (element?: Element | null) => element?.textContent.replace(/\s+/g, ' ').trim().slice(0, 20) ?? '';

  function named(): Map<string, HTMLElement> {
    const front = inFront()!;
    const place = front.matches('[data-shown]') ? find('[data-shell]')! : front; // the tabs of the sections, too
    const looks = new Map<string, number>();
    const buttons = new Map<string, HTMLElement>();
    for (const button of place.querySelectorAll<HTMLElement>('button:enabled')) {
      if (button.closest('[inert], [data-danger], [data-kind="danger"]') || !button.checkVisibility()) continue;
      const look = `${button.className} in ${button.parentElement!.className}`;
      looks.set(look, (looks.get(look) ?? 0) + 1);
      const name = button.ariaLabel || textOf(button);
      if (name && !buttons.has(name) && looks.get(look)! <= alike) buttons.set(name, button);
    }
    // What only shows another part of the page comes last, as it hides this one.
    const shows = ([, button]: [string, HTMLElement]) => Number(button.matches('[role="tab"], [aria-pressed]'));
    return new Map([...buttons].sort((one, other) => shows(one) - shows(other)));
  }

  /** Where the last tap was that opened a page. */
  let left: HTMLElement | undefined;
  /** How often back leads to another page before it leaves the application. */
  const depth = () => Number(history.state?.step ?? 1) - 1;

  /** Goes back once, without saving what the page would keep. */
  async function goBack(): Promise<void> {
    const before = inFront();
    history.back();
    for (let tries = 0; tries < 60 && inFront() === before; tries++) await painted();
    const leave = [...inFront()!.querySelectorAll('button')].find((button) => textOf(button) === '不保存');
    leave?.click();
    for (let tries = 0; leave && tries < 60 && [before, leave.closest('[role]')].includes(inFront()); tries++)
      await painted();
  }

  const titleOf = (page: HTMLElement) => page.ariaLabel || textOf(page.querySelector('h1, h2')) || textOf(page);

  window.walker = {
    title: () => titleOf(inFront()!),
    buttons: () => [...named()].map(([name, { className: look }]) => ({ name, look })),
    async tap(name) {
      const called = performance.now();
      while (!named().has(name) && performance.now() - called < 2000) await painted(); // it may come a little later
      const before = inFront();
      const fetched = document.head.childElementCount; // a part of the application that is fetched has a link there
      const start = performance.now();
      named().get(name)?.click();
      for (;;) {
        await painted();
        const page = inFront();
        const ms = performance.now() - start;
        if (page && page !== before && textOf(page) && !page.querySelector('[role="status"]')) {
          left = before;
          return { title: titleOf(page), ms };
        }
        if (ms > (page !== before || document.head.childElementCount > fetched ? 2000 : 150)) return undefined;
      }
    },
    async back() {
      if (depth()) await goBack();
      return inFront() === left;
    },
    async home() {
      for (let tries = 0; depth() && tries < 12; tries++) await goBack();
      return !depth();
    },
  };
}
