/** In milliseconds: some browsers ask first whether to save a file, and read it only then. */
const LONGEST_QUESTION = 600_000;

/** Hands a text to the user as a file, which the browser saves where downloads go. */
export function saveTextFile(name: string, text: string) {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([text], { type: 'application/json' }));
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), LONGEST_QUESTION);
}

/** Lets the user choose a file of the device; nothing when they cancel. */
export const pickFile = async (accept: string): Promise<File | undefined> => (await pickFiles(accept))[0];

export function pickFiles(accept: string, { several = false } = {}): Promise<File[]> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    input.multiple = several;
    input.hidden = true;
    const end = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.onchange = input.oncancel = end;
    document.body.append(input); // iPhones forget one that stands nowhere, and the choice with it
    input.click();
  });
}
