import { useEffect, useState } from 'react';
import type { Client } from './Client.ts';
import styles from './FirstPage.module.css';

/** Shows whether everything stands that the app is built on. */
export function FirstPage({ client }: { client: Client }) {
  return (
    <main className={styles.page}>
      <img className={styles.icon} src="/app-icon.svg" alt="" />
      <h1 className={styles.name}>Sovna</h1>
      <dl className={styles.checks}>
        {Object.entries(client.checks).map(([name, check]) => (
          <Check key={name} name={name} check={check} />
        ))}
      </dl>
    </main>
  );
}

function Check({ name, check }: { name: string; check: () => Promise<void> }) {
  const [answer, setAnswer] = useState('…');
  useEffect(() => {
    check().then(
      () => setAnswer('Ready'),
      (error: Error) => setAnswer(error.message),
    );
  }, [check]);
  return (
    <div className={styles.check}>
      <dt>{name}</dt>
      <dd>{answer}</dd>
    </div>
  );
}
