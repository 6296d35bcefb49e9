#!/bin/sh
# A recogniser that always hears the same. It leaves its process id where a test finds it.
if [ "$1" = --languages ]; then
  printf 'en-US\nar-EG\n'
  exit
fi
echo $$ >"$QUORVEL_TEST_DIR/../files/recogniser.pid"
echo 'S started'
echo 'F أهلًا'
echo "H أهلًا بكم $1"
exec sleep 600
