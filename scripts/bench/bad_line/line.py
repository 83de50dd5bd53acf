"""Simulates a bad connection with a TUN device: line.py NUMBER DELAY_MS LOSS_PERCENT KBIT_A_SECOND (0 for no limit). Packets
to 10.9.NUMBER.2 are delayed or dropped, and then arrive at 10.9.NUMBER.1 on this machine, as if the other address had
sent them. Source and target address are swapped for that, which leaves all checksums right."""
import collections, fcntl, os, random, select, struct, sys, time

number = sys.argv[1]
# in seconds, as a share of 1, and in bytes a second
delay, loss, rate = float(sys.argv[2]) / 1000, float(sys.argv[3]) / 100, float(sys.argv[4]) * 125
# seconds: a longer queue drops packets, as a usual router does
longest_queue = 0.5

device = os.open("/dev/net/tun", os.O_RDWR)
TUNSETIFF, IFF_TUN, IFF_NO_PI = 0x400454CA, 1, 0x1000
fcntl.ioctl(device, TUNSETIFF, struct.pack("16sH22x", f"line{number}".encode(), IFF_TUN | IFF_NO_PI))
os.system(f"ip addr add 10.9.{number}.1/24 dev line{number} && ip link set line{number} up")
print("ready", flush=True)

# one for each direction, to the node and back: when the line is free again, and the packets on it
free_at = [0.0, 0.0]
passing = [collections.deque(), collections.deque()]
while True:
    due = min((queue[0][0] for queue in passing if queue), default=None)
    readable, _, _ = select.select([device], [], [], None if due is None else max(0, due - time.monotonic()))
    now = time.monotonic()
    if readable:
        packet = os.read(device, 65536)
        # only IPv4 without options; the side with the lower port is the node
        if packet[0] == 0x45:
            from_port, to_port = struct.unpack("!HH", packet[20:24])
            direction = 0 if to_port < from_port else 1
            starts_at = max(now, free_at[direction])
            if random.random() >= loss and starts_at - now <= longest_queue:
                free_at[direction] = starts_at + (len(packet) / rate if rate else 0)
                swapped = packet[:12] + packet[16:20] + packet[12:16] + packet[20:]
                passing[direction].append((free_at[direction] + delay, swapped))
    for queue in passing:
        while queue and queue[0][0] <= now:
            os.write(device, queue.popleft()[1])
