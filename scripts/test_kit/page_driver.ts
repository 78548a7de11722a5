/** Takes steps in the window as somebody does with a finger, each when the one before has come to rest. */
export interface PageDriver {
  /** Taps what opens a page. Gives the milliseconds until that page was painted with its content. */
  open(name: string): Promise<number>;
  /** Taps what changes the page in front. Gives the milliseconds until the answer was painted. */
  click(name: string): Promise<number>;
  /** Leaves the page in front, without saving what it would keep. */
  back(): Promise<void>;
  /** How often back leads to another page. */
  depth(): Promise<number>;
}

declare global {
  interface Window {
    pageDriver: PageDriver;
  }
}

/** Runs in the window. */
export function installPageDriver() {
  const TIMEOUT_MS = 10_000;
  const last = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)].at(-1);
  const pageInFront = () =>
    last('[role="dialog"][data-open]') ??
    last('section[tabindex]:not([inert], [data-closing])') ??
    last('[data-shell] > div > [data-shown]');

  const textOf = (element: Element) => element.textContent.replace(/\s+/g, ' ').trim();
  const nameOf = (button: HTMLElement) => button.ariaLabel || textOf(button);
  const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

  async function until<T>(find: () => T | undefined | false, what: string): Promise<T> {
    for (const start = performance.now(); performance.now() - start < TIMEOUT_MS; await painted()) {
      const found = find();
      if (found) return found;
    }
    throw new Error(`${what}; there are: ${buttons().map(nameOf).join(', ').slice(0, 500)}`);
  }

  /** Nothing slides any more, and the processor has nothing to do. */
  async function rest() {
    const isMoving = () => document.getAnimations().some(({ effect }) => effect?.getTiming().iterations === 1);
    while (isMoving()) await new Promise((resolve) => setTimeout(resolve, 20));
    await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 1000 }));
  }

  function buttons(): HTMLElement[] {
    const front = pageInFront();
    const place = front?.matches('[data-shown]') ? last('[data-shell]') : front; // with the tabs of the sections
    const all = [...(place?.querySelectorAll<HTMLElement>('button:enabled') ?? [])];
    return all.filter((button) => !button.closest('[inert]') && button.checkVisibility());
  }

  async function find(name: string): Promise<HTMLElement> {
    await rest();
    const named = (isNamed: (text: string) => boolean) => buttons().find((button) => isNamed(nameOf(button)));
    return until(() => named((text) => text === name) ?? named((text) => text.startsWith(name)), `There is no ${name}`);
  }

  window.pageDriver = {
    async click(name) {
      const button = await find(name);
      const start = performance.now();
      button.click();
      await painted();
      return performance.now() - start;
    },
    async open(name) {
      const button = await find(name);
      const before = pageInFront();
      const start = performance.now();
      button.click();
      await until(() => {
        const page = pageInFront();
        return page && page !== before && textOf(page) && !page.querySelector('[role="status"]');
      }, `${name} opens no page`);
      return performance.now() - start;
    },
    async back() {
      await rest();
      const before = pageInFront();
      history.back();
      const next = await until(() => pageInFront() !== before && pageInFront(), 'The page stays');
      const leave = [...next.querySelectorAll('button')].find((button) => textOf(button) === '不保存');
      leave?.click();
      if (leave) await until(() => ![before, next].includes(pageInFront()), 'The page stays, unsaved');
    },
    async depth() {
      await rest();
      return Number(history.state.step) - 1;
    },
  };
}
