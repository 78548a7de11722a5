import type { ReactNode } from 'react';
import { Page } from '../app/shell/page';
import { Card } from '../app/ui/card';
import styles from './credential_page.module.css';
import { SubmitButton } from './form_fields';

interface CredentialPageProps {
  /** The label of the submit button. */
  submit: string;
  busy: boolean;
  onSubmit: () => unknown;
  children: ReactNode;
}

/** A page with a single form. */
export function CredentialPage({ submit, busy, onSubmit, children }: CredentialPageProps) {
  return (
    <Page width="text">
      <form
        noValidate
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault();
          onSubmit();
        }}
      >
        {children}
        <SubmitButton busy={busy}>{submit}</SubmitButton>
      </form>
    </Page>
  );
}

export const FieldGroup = ({ children }: { children: ReactNode }) => (
  <Card className={styles.fields}>{children}</Card>
);
